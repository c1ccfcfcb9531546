/*
 * Shows a copy of one implant in a small 3-D window of its own. SetPreviewImplant rebuilds the
 * copy upright at the origin, adds the sleeve's measures if there is a sleeve, and fits the camera
 * to the visible bodies. Host stands in for the main window and passes view events on to the copy.
 * CaptureImage renders the result without putting a window on the screen.
 */
#include "VexelView/report/T3DImplantPreviewWidget.h"

#include <vtkCamera.h>

#include <QVBoxLayout>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/report/xSleeveAnnotation.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/ScreenScale.h"

// The parts that are copied to the preview and taken into account when the camera is fitted.
static constexpr TObjectType Parts[] = {_ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT, _PRIMARY_SCAN_ABUTMENT_OBJECT,
                                        _SECONDARY_SCAN_ABUTMENT_OBJECT, _IMPLANT_ANALOG_OBJECT};

/// The preview's own little window: it knows the volume's scale and one implant.
struct T3DImplantPreviewWidget::Host : ViewHost {
    explicit Host(TRawData* volume) : m_volume(volume) {}
    TRawData* Volume() const override { return m_volume; }
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override {
        if (Implant) Implant->OnViewWidgetEvent(view, event);
    }

    std::unique_ptr<TImplant> Implant;

private:
    TRawData* m_volume;
};

// The window is built on *m_host, so m_host must stay declared before m_window.
T3DImplantPreviewWidget::T3DImplantPreviewWidget(const TMainForm& form, QWidget* parent, Qt::WindowFlags flags)
    : QWidget(parent, flags),
      m_host(std::make_unique<Host>(form.Volume())),
      m_window(new TPresenterWindow3D(*m_host, this)) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    m_window->setMinimumSize(adjustSz({310, 100}).boundedTo({200, 100}));
    m_window->CreatePresenterWindow(TImageType::Preview3D, nullptr);
    row->addWidget(m_window);
}

T3DImplantPreviewWidget::~T3DImplantPreviewWidget() {
    // The measures were built on the implant copy and the window's renderer, so they go before
    // both. The host, which owns the copy, goes last with the members.
    m_measures.reset();
    delete m_window;  // before its host
}

TImplant* T3DImplantPreviewWidget::getPreviewImplant() const {
    return m_host->Implant.get();
}

void T3DImplantPreviewWidget::SetPreviewImplant(const TImplant* implant) {
    if (!implant) return;
    xViewWidget3D& view = *m_window->Widget3D();
    // The old copy has to hear that it is hidden while it still exists.
    if (m_host->Implant) m_host->OnViewWidgetEvent(&view, TViewEvent::Hidden);
    m_host->Implant = std::make_unique<TImplant>(*m_host);
    TImplant& copy = *m_host->Implant;
    copy.SetImplantInfo(implant->GetImplantInfo());
    // The copy stands at the origin along z whatever its pose in the plan; the camera fitting
    // below relies on this.
    copy.InitVtkHandle({}, {{0, 0, 1}}, {{0, 1, 0}});
    copy.SetSleeveParameters(implant->SleeveInfo());
    if (implant->GetDrillLengthMM() > 0) copy.SetDrillLength(implant->GetDrillLengthMM());
    // A named sleeve is shown even if it is hidden in the plan.
    copy.SetSleeveVisibility(implant->GetSleeveVisibility() || !implant->getSleeveName().isEmpty());
    for (const TObjectType part : Parts) {
        copy.SetPartInfo(part, implant->GetPartInfo(part));
        copy.SetPartVisibility(implant->GetPartVisibility(part), part);
    }
    copy.SetColorOn3D(implant->GetOriginalColor());
    if (copy.GetCollisionObject()) copy.GetCollisionObject()->SetVisibility(false);
    m_host->OnViewWidgetEvent(&view, TViewEvent::Shown);
    const double unitsPerMm = m_host->Volume()->ConvertScalar_mm_3D({1}).units;
    m_measures.reset();
    if (copy.GetSleevePolyObject())
        m_measures = std::make_unique<xSleeveAnnotation>(copy, unitsPerMm, *view.GetRenderer());

    // The axis reaches far beyond what is to be seen.
    double low = HUGE_VAL, high = -HUGE_VAL;
    // Widens the range along z by one body; absent and hidden ones don't count.
    const auto include = [&](const TPolyObjectVTK* body) {
        if (!body || !body->GetVisibility()) return;
        low = std::min(low, body->Bottom().v[2]);
        high = std::max(high, body->Top().v[2]);
    };
    include(copy.GetPolyObjectVTK());
    include(copy.GetSleevePolyObject());
    for (const TObjectType part : Parts) include(copy.GetPartPolyObject(part));
    view.SetSagittalView(1);
    view.ResetCamera(1);
    vtkCamera& camera = *view.GetCamera();
    // The measures stand above and, more of them, on the right.
    const double aside = m_measures ? -3.6 * unitsPerMm : 0;
    if (m_measures) high += 8 * unitsPerMm;
    const double distance = camera.GetDistance(), middle = (low + high) / 2;
    camera.SetFocalPoint(0, aside, middle);
    camera.SetPosition(-distance, aside, middle);
    // VTK's parallel scale is half the height of the view: a range of 20 gives 11, so 22 is
    // visible and a margin is left. With measures, at least 29 mm are visible.
    camera.SetParallelScale(std::max((high - low) * 0.55, m_measures ? 14.5 * unitsPerMm : 0));
    view.Render(1);
}

QImage T3DImplantPreviewWidget::CaptureImage(QSize size) {
    // The widget has to be shown to get its layout and size; this attribute keeps it off the
    // screen meanwhile. The fixed size remains afterwards.
    setAttribute(Qt::WA_DontShowOnScreen);
    setFixedSize(size);
    show();
    const QImage picture = m_window->CaptureImage();
    hide();
    return picture;
}
