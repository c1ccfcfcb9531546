/*
 * Keeps a layer in each suitable view that shows panels beside the implants and draws lines to
 * them. View and camera events only ask for an update, which runs once from the event loop, fits
 * the panels to the plan and moves them along with their implants. When nothing has changed for a
 * moment, bone density is measured, the panels are spread so as to find room, and they glide to
 * their new places. The layers are children of their views, so the manager holds them by guarded
 * pointers.
 */
#include "VexelView/items/xInfoOverlayManager.h"

#include <QPainter>
#include <QTimer>
#include <QVariantAnimation>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xImplantPinTool.h"
#include "VexelView/items/xInfoOverlayForm.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/widgets/PanelPlaces.h"

/// Those of one view, and below them the lines to what they tell of. It goes with the view.
class xInfoOverlayManager::Panels : public QWidget {
public:
    Panels(xViewWidgetBase& view, TItem3DCollection& plan) : QWidget(&view), m_view(view), m_plan(plan) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setStyleSheet("background: transparent;");
        // The panels are children of the view too, so this layer must lie below them for its lines
        // to pass under.
        lower();
        show();
        m_next.setSingleShot(true);
        QObject::connect(&m_next, &QTimer::timeout, &m_next, [this] { Update(); });
        m_settled.setSingleShot(true);
        m_settled.setInterval(100);
        QObject::connect(&m_settled, &QTimer::timeout, &m_settled, [this] { Glide(); });
        m_glide.setStartValue(0.);
        m_glide.setEndValue(1.);
        m_glide.setDuration(500);
        m_glide.setEasingCurve(QEasingCurve::InOutQuad);
        QObject::connect(&m_glide, &QVariantAnimation::valueChanged, &m_glide,
                         [this](const QVariant& part) { Move(part.toDouble()); });
    }
    ~Panels() override {
        // The panels belong to the view and not to this layer, so they would stay behind without
        // this.
        for (const Panel& panel : m_panels) Discard(panel);
    }

    void Ask(int mode) {
        m_mode = mode;
        // Many requests in one pass of the event loop end in a single Update, which uses the
        // latest mode.
        if (!m_next.isActive()) m_next.start(0);
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        for (const Panel& panel : m_panels) {
            if (!panel.Form || panel.Form->isHidden()) continue;
            const QRectF area = panel.Form->geometry();
            // Clamping gives the point of the panel nearest to the implant. For a panel from 100
            // to 200 across, an anchor at 70 beside it gives a line of 30, which is drawn; one at
            // 90 gives 10, too short to draw. An anchor under the panel gives length 0.
            const QPointF from = panel.Anchor, to(std::clamp(from.x(), area.left(), area.right()),
                                                  std::clamp(from.y(), area.top(), area.bottom()));
            if (QLineF(from, to).length() < 20) continue;
            painter.setPen(QColor(255, 255, 255, 170));
            painter.drawLine(from, to);
            if (panel.Implant && panel.Implant->IsSelected()) continue;  // its handle is there
            painter.setBrush(Qt::white);
            painter.drawEllipse(from, 2, 2);
        }
    }

private:
    struct Panel {
        QPointer<TImplant> Implant;
        QPointer<xInfoOverlayForm> Form;
        QPointF Anchor{}, Start{}, Target{};
    };

    /// It may be the one whose button was pressed.
    static void Discard(const Panel& panel) {
        if (!panel.Form) return;
        panel.Form->hide();
        panel.Form->deleteLater();
    }

    QPointF AnchorOf(const TImplant& implant) const {
        const DisplayPoint at = m_view.WorldToDisplay(implant.GetOrigin());
        return InWidget(m_view, at.v[0], at.v[1]);
    }

    bool Wants(const TImplant& implant) const {
        if (m_mode == Nothing || implant.IsDeleted() || !implant.IsVisible() || !implant.GetPolyObjectVTK())
            return false;
        // Angles mode shows implants whose own info is switched off too. Space has no slice to lie
        // on, so only slices ask for that, but the anchor must be inside the view in both.
        return (implant.GetInfoVisibility() || m_mode == Angles) &&
               (Is3DLike(m_view.GetImageType()) || implant.IsVisibleOnView(&m_view)) &&
               QRectF(m_view.rect()).contains(AnchorOf(implant));
    }

    void Update() {
        if (!m_view.isVisible()) return;
        // The layer covers the whole view, so panel positions and painted lines share the same
        // coordinates.
        setGeometry(m_view.rect());
        std::erase_if(m_panels, [](const Panel& panel) {
            if (!panel.Implant) Discard(panel);
            return !panel.Implant;
        });
        for (TObject3D* const item : m_plan.AllItems()) {
            auto* const implant = dynamic_cast<TImplant*>(item);
            if (!implant) continue;
            auto panel = std::ranges::find_if(m_panels, [&](const Panel& p) { return p.Implant == implant; });
            const bool shown = Wants(*implant);
            if (panel == m_panels.end()) {
                if (!shown) continue;
                // Inserting may move the vector's storage, so the iterator is taken anew. The
                // signals are connected just once, when the panel is made.
                panel =
                    m_panels.insert(m_panels.end(), Panel{implant, new xInfoOverlayForm(&m_view, *implant, m_plan)});
                QObject::connect(panel->Form, &xInfoOverlayForm::widgetDragMove, this, [this] { update(); });
                QObject::connect(panel->Form, &xInfoOverlayForm::widgetDragEnd, &m_settled,
                                 [this] { m_settled.start(); });
                // The timer puts Update off until the implant is gone and its pointer is null, by
                // which its panel is then found and discarded.
                QObject::connect(implant, &QObject::destroyed, &m_next, [this] { m_next.start(0); });
            }
            // Bone density takes the place of the angle, so a panel doesn't show both.
            if (shown) panel->Form->updateProperties(m_mode == Angles && !implant->IsBoneDensity());
            panel->Form->setVisible(shown);
            panel->Anchor = AnchorOf(*implant);
        }
        // Places hold anchor, size and wanted offset but not the present one, so a glide doesn't
        // set this off itself. Each change restarts the wait of 100 ms: after changes at 0, 50 and
        // 120 ms the panels spread at 220.
        if (const std::vector<PanelPlace> places = Places(); places != m_places) {
            m_places = places;
            m_glide.stop();
            m_settled.start();
        }
        // Bone is measured once the implants rest.
        std::vector<ItemPose> measured;
        for (const Panel& panel : m_panels) {
            if (panel.Implant && panel.Implant->IsBoneDensity()) measured.push_back(panel.Implant->Pose());
        }
        // Poses are compared as well, because an implant can turn about its middle without
        // changing any place. Switching bone density on or off changes the list's length and so
        // starts the wait too.
        if (measured != m_measured) {
            m_measured = std::move(measured);
            m_settled.start();
        }
        // Panels follow their implants at once with the offsets they have; only the spreading
        // waits.
        Put();
    }

    std::vector<PanelPlace> Places() const {
        std::vector<PanelPlace> places;
        for (const Panel& panel : m_panels) {
            if (!panel.Form->isHidden()) places.push_back({panel.Anchor, panel.Form->size(), panel.Form->Wanted});
        }
        return places;
    }

    void Glide() {
        // Comes before Places(), because the new texts can change the panels' sizes.
        for (const Panel& panel : m_panels) {
            if (panel.Form && !panel.Form->isHidden()) panel.Form->updateBoneDensity();
        }
        // Keeping the fresh places in m_places stops the next Update from taking the new sizes for
        // a change. Spreading begins at the wanted offsets, so panels return when there is room
        // again.
        std::vector<PanelPlace> places = m_places = Places();
        SpreadPanels(places, m_view.size());
        auto place = places.begin();
        bool moves = false;
        for (Panel& panel : m_panels) {
            if (!panel.Form || panel.Form->isHidden()) continue;
            panel.Start = panel.Form->Offset;
            // Places() skips hidden panels in the same way and order, which keeps the iterator in
            // step with the loop.
            panel.Target = (place++)->Offset;
            // Shifts of half a pixel or less in sum start no glide: from 20, 10 to 20.2, 10.2 is
            // 0.4.
            moves = moves || (panel.Target - panel.Start).manhattanLength() > 0.5;
        }
        if (moves) m_glide.start();
    }

    void Move(double part) {
        for (const Panel& panel : m_panels) {
            // Wanted stays as it is, so the user's choice outlasts the glide. From 20 to 60, a
            // part of 0.25 gives 30.
            if (panel.Form && !panel.Form->isHidden())
                panel.Form->Offset = panel.Start + (panel.Target - panel.Start) * part;
        }
        Put();
    }

    void Put() {
        for (const Panel& panel : m_panels) {
            if (panel.Form) panel.Form->move((panel.Anchor + panel.Form->Offset).toPoint());
        }
        update();
    }

    xViewWidgetBase& m_view;
    TItem3DCollection& m_plan;
    int m_mode = Names;
    std::vector<ItemPose> m_measured;
    std::vector<Panel> m_panels;
    std::vector<PanelPlace> m_places;  // from which the present targets follow
    QTimer m_next, m_settled;
    QVariantAnimation m_glide;
};

xInfoOverlayManager::xInfoOverlayManager(ViewHost& host, TItem3DCollection& plan) : m_host(host), m_plan(plan) {
    m_host.Events.Cameras.Register(this);
}
xInfoOverlayManager::~xInfoOverlayManager() {
    m_host.Events.Cameras.Unregister(this);
    // Views may outlive the manager, so their layers are deleted here; those that went with their
    // view are null by now, and deleting null does nothing.
    for (const auto& [view, panels] : m_views) delete panels.data();
}

void xInfoOverlayManager::setMode(int mode) {
    m_mode = mode;
    for (const auto& [view, panels] : m_views) {
        if (panels) panels->Ask(mode);
    }
}

void xInfoOverlayManager::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const TImageType type = view->GetImageType();
    if (event == TViewEvent::Hidden || event == TViewEvent::Destroyed || type == TImageType::STLSurface ||
        type == TImageType::Preview3D || view->IsReportPage() || view->IsImplantReportPage() || view->IsStackImage())
        return;
    // The pointer is null for a new view, and also if an earlier view at the same address took its
    // layer with it.
    QPointer<Panels>& panels = m_views[view];
    if (!panels) panels = new Panels(*view, m_plan);
    panels->Ask(m_mode);
}

void xInfoOverlayManager::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) {
    // Looks the view up without adding it, so views that were turned down above get no entry.
    if (const auto found = m_views.find(view); found != m_views.end() && found->second) found->second->Ask(m_mode);
}
