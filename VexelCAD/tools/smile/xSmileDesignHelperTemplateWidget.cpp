/*
 * Lets the mouse pick and change guides in the smile design view. Find tells what lies under the
 * mouse, a press fixes that as the target, and each move changes the guide by the step since the
 * last position. Changed hears of the interim states, while Keep is called once on release if
 * something is to be kept. A release close to the press counts as a click, which copies or removes
 * a guide instead of moving it.
 */
#include "VexelCAD/tools/smile/xSmileDesignHelperTemplateWidget.h"

#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/smile/xSmileDesignLipLineWidget.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;
using Type = xSmileDesignHelperPrimitive::TPrimitiveType;

xSmileDesignHelperTemplateWidget::xSmileDesignHelperTemplateWidget(xMeshLabel* picture)
    : xMeshEditWidget(picture, false) {
    m_params.Help.BottomBorder = true;
}

xSmileDesignHelperTemplateWidget::Under xSmileDesignHelperTemplateWidget::Find(int x, int y,
                                                                               const xViewWidget& view) const {
    // With a pixel ratio of 2 this reaches 14 display pixels.
    constexpr double Reach = 7;  // pixels before scaling
    Under under;
    double nearest = Reach * view.GetPixelRatio();
    for (const bool points : {true, false})
        for (std::size_t i = 0; i < m_guides.size() && under.point < 0; ++i) {
            const xSmileDesignHelperPrimitive& guide = m_guides[i];
            if (!guide.visible || (points && guide.type != Type::Curve)) continue;
            const auto take = [&](double away, int point) {
                if (away < nearest) nearest = away, under = {static_cast<int>(i), point};
            };
            for (std::size_t k = 0; points && k < guide.points.size(); ++k) {
                const vec3d at = view.WorldToDisplay(vec3d(guide.points[k]));
                take(std::hypot(at.x - x, at.y - y), static_cast<int>(k));
            }
            for (const auto& line : points ? std::vector<std::vector<vec3f>>() : guide.GetLines())
                for (std::size_t k = 1; k < line.size(); ++k)
                    take(DisplayDistance(view.WorldToDisplay(vec3d(line[k - 1])), view.WorldToDisplay(vec3d(line[k])),
                                         x, y),
                         -1);
        }
    return under;
}

void xSmileDesignHelperTemplateWidget::Tell() const {
    if (Changed) Changed(m_guides, m_under.guide);
}

bool xSmileDesignHelperTemplateWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (view->GetViewMode() != TViewMode::SmileDesign) return false;
    if (!m_drags) {
        const Under under = Find(x, y, *view);
        // Moving between points of the same guide changes m_under but tells nobody, as listeners
        // get only the guide's index.
        if (std::exchange(m_under, under).guide != under.guide) Tell();
        return under.guide >= 0;
    }
    const vec3f now(view->DisplayToWorld(x, y));
    xSmileDesignHelperPrimitive& guide = m_guides[static_cast<std::size_t>(m_under.guide)];
    // A held curve point moves alone, whatever key is down.
    if (m_under.point >= 0)
        guide.points[static_cast<std::size_t>(m_under.point)] += now - m_at;
    else if (keys == TModifierKeys::Shift)
        guide.Scale(m_at, now);
    else if (keys == TModifierKeys::Control)
        guide.Rotate(m_at, now);
    else
        guide.Translate(m_at, now);
    // The next step starts here. Measured from the press instead, each move would add the whole
    // way again.
    m_at = now;
    Tell();
    return true;
}

bool xSmileDesignHelperTemplateWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (view->GetViewMode() != TViewMode::SmileDesign) return false;
    m_under = Find(x, y, *view);  // a pen comes without moving first
    m_drags = m_under.guide >= 0;
    m_before = m_guides;
    m_pressed = m_at = vec3f(view->DisplayToWorld(x, y));
    return m_drags;
}

bool xSmileDesignHelperTemplateWidget::OnMouseLeftEndDrag(int, int, TModifierKeys keys, xViewWidget*) {
    if (!std::exchange(m_drags, false)) return false;
    constexpr float Click = 0.5f;  // mm
    QString what = QObject::tr("Change Primitive");
    // What counts is the distance from the press to the last position, not the way between them:
    // 0.3 mm is taken back, 0.5 mm is kept.
    if (distance(m_pressed, m_at) < Click) {
        m_guides = m_before;  // the hand trembled
        const bool removes = keys == TModifierKeys::Shift, copies = keys == TModifierKeys::Control;
        // Taken after the guides are restored, since that assignment may invalidate iterators.
        const auto chosen = m_guides.begin() + m_under.guide;
        // A click that neither copies nor removes still has to show the restored guides, but
        // leaves nothing to keep. Proportion grids end here with any key.
        if (chosen->type == Type::ProportionGrid || !(removes || copies)) return Tell(), true;
        what = QObject::tr("Remove/Add Primitive");
        if (removes)
            m_guides.erase(chosen);
        else
            m_guides.push_back(xSmileDesignHelperPrimitive(*chosen));
        // After erasing, the old index would mean another guide or none.
        m_under = {};
    }
    Tell();
    if (Keep) Keep(what, m_guides);
    return true;
}

void RegisterSmileTools() {
    RegisterMeshTool<xSmileDesignLipLineWidget>();
    RegisterMeshTool<xSmileDesignHelperTemplateWidget>();
}
