#include "VexelView/scans/ScanView.h"

#include <QEvent>

#include "VexelView/scans/PlacedScan.h"
#include "VexelView/scans/xMarkerVTK.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

ScanView::ScanView(TMainForm& form, ItemMeshPtr mesh, const QColor& color)
    : m_form(form), m_items(std::make_unique<TObject3DCollection>(*this)) {
    auto scan = std::make_unique<PlacedScan>(*this, std::move(mesh), color);
    m_scan = scan.get();
    m_items->AddObject(std::move(scan));
    m_window = std::make_unique<TPresenterWindow3D>(*this, form.ViewArea());
    m_window->setObjectName("registrationSTLWindow");
    m_window->CreatePresenterWindow(TImageType::STLSurface, nullptr);
    form.LayoutManager->Get3DWindow()->installEventFilter(this);
    Place();
    m_window->show();
    m_window->Widget3D()->SetCoronalView(1, 1);
}

ScanView::~ScanView() {
    m_window.reset();
    m_items.reset();
}

TRawData* ScanView::Volume() const {
    return m_form.Volume();
}

/// Beside the CT, whose window leaves the room for it.
void ScanView::Place() {
    const QRect ct = m_form.LayoutManager->Get3DWindow()->geometry();
    const int left = ct.right() + 3;
    m_window->setGeometry(left, ct.top(), m_form.ViewArea()->width() - left - 2, ct.height());
    m_window->raise();
}

bool ScanView::eventFilter(QObject* watched, QEvent* event) {
    if (m_window && (event->type() == QEvent::Resize || event->type() == QEvent::Move)) Place();
    return QObject::eventFilter(watched, event);
}

void ScanView::Draw() {
    if (m_window) m_window->DrawWidget(1);
}
void ScanView::SetIsSceneChanged() {
    if (m_window) m_window->Widget3D()->SetIsSceneChanged(true);
}

void ScanView::AddMarker(int x, int y, xViewWidgetBase* view) {
    VolumePoint eye;
    VolumeVector ray;
    view->GetWorldPointRay(x, y, m_scan->GetOrigin(), eye, ray);
    const TPolyObjectVTK& body = *m_scan->GetPolyObjectVTK();
    const double way = body.HitDistance(eye, ray);
    if (way == HUGE_VAL) return;
    const VolumeVector mm = m_scan->Pose().ToLocal(eye + ray * way - m_scan->GetOrigin()) * (1 / body.UnitsPerMm());
    Marked(ml::vec3d(mm.v));
}

void ScanView::Mark(const ml::vec3d& mm, int number, double radius) {
    auto marker = std::make_unique<xMarkerVTK>(*this, m_scan->GetPolyObjectVTK()->At(mm), number);
    marker->SetOuterSphereRadius(radius);
    m_items->AddObject(std::move(marker));
    Draw();
}

void ScanView::RemoveLastMarker() {
    if (m_items->GetItemCount() < 2) return;
    m_items->DeleteItemIndex(m_items->GetItemCount() - 1, true);
    Draw();
}

void ScanView::SetRadius(double radius) {
    for (int i = 1; i < m_items->GetItemCount(); ++i)
        static_cast<xMarkerVTK*>(m_items->GetItem(i))->SetOuterSphereRadius(radius);
    Draw();
}
