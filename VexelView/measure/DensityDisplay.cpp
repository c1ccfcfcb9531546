/*
 * Draws the bone density around visible implants as coloured cells over the slice views.
 * OnViewWidgetEvent keeps one Overlay per view; Update cuts the density sectors of each implant
 * with the plane of the view, and Paint draws the stored cells without computing them again. The
 * cells are thus as fresh as the last event that reached Update.
 */
#include "VexelView/measure/DensityDisplay.h"

#include <QPainter>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/measure/TDensitySectors.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

class DensityDisplay::Overlay : public ViewItem {
public:
    explicit Overlay(xViewWidgetBase& view) : ViewItem(view), m_view(view) {}

    void Update(const ViewHost& host);
    void Paint(QPainter& painter, int height) const override;

private:
    struct Shown {
        TDensitySectors::Cell Cell;
        QColor Color;
        bool Labelled;
    };
    xViewWidgetBase& m_view;
    std::vector<Shown> m_cells;
};

void DensityDisplay::Overlay::Update(const ViewHost& host) {
    // Emptied before the check, so a view without a volume or items shows no old cells.
    m_cells.clear();
    const TRawData* const volume = host.Volume();
    if (!volume || !host.Items3D()) return;
    TDensitySectors sectors(*volume);
    sectors.InitArray(ReadIntegerSetting("BoneDensity", "sectorSizeZ", 20),
                      ReadIntegerSetting("BoneDensity", "sectorSizeR", 5),
                      ReadIntegerSetting("BoneDensity", "sectorSizeA", 36));
    for (const TObject3D* const item : host.Items3D()->AllItems()) {
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (!implant || implant->IsDeleted() || !implant->IsVisible()) continue;
        VolumePoint bottom, top;
        implant->GetRotatePoints(bottom, top, false);
        const VolumeVector way = top - bottom;
        // The sectors are centred halfway between the two ends and span the whole length. The
        // radius is half the diameter: 4 mm gives 2 mm, converted to volume units.
        sectors.Set3DPosition(bottom + way * 0.5, views::Unit(way), implant->Pose().Up, views::Length(way),
                              volume->ConvertScalar_mm_3D({implant->Diameter() / 2}).units);
        bool across = false;
        // Cut runs once, before the first pass, so across is set by then and one value holds for
        // all cells of an implant.
        for (const TDensitySectors::Cell& cell : sectors.Cut(m_view.GetWidgetPlane(), across))
            m_cells.push_back({cell, sectors.GetColorFromHU(cell.Value, 100), across});
    }
}

void DensityDisplay::Overlay::Paint(QPainter& painter, int height) const {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Shown& shown : m_cells) {
        QPolygonF area;
        for (const VolumePoint& corner : shown.Cell.Corners) {
            const DisplayPoint at = m_view.WorldToDisplay(corner);
            // Display y is turned over for the painter: with a height of 100, 30 becomes 70.
            area << QPointF(at.v[0], height - at.v[1]);
        }
        painter.setPen(Qt::NoPen);
        painter.setBrush(shown.Color);
        painter.drawPolygon(area);
        const QPointF ring = area[1] - area[0];
        const double room = std::hypot(ring.x(), ring.y()) / xViewWidgetParams::sPixelRatio;
        // A cell whose first edge is shorter than 11 gets no number. Above that the font grows
        // with the edge: 12 gives 6, and from 20 on it stays at 10.
        if (!shown.Labelled || room < 11) continue;
        painter.setFont(ViewFont(std::min(10, int(room / 2))));
        painter.setPen(Qt::white);
        QRectF place(0, 0, 100, 40);
        place.moveCenter((area[0] + area[2]) / 2);
        painter.drawText(place, Qt::AlignCenter, QString::number(int(std::ceil(shown.Cell.Value))));
    }
    painter.restore();
}

DensityDisplay::DensityDisplay(ViewHost& host) : m_host(host) {}
DensityDisplay::~DensityDisplay() = default;

void DensityDisplay::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const bool slice = !Is3DLike(view->GetImageType()) && view->GetImageType() != TImageType::CPR;
    // This also drops the overlay of a view that has turned from a slice into another type. A
    // hidden view keeps its cells until its next event.
    if (event == TViewEvent::Destroyed || !slice) {
        m_overlays.erase(view);
    } else if (event != TViewEvent::Hidden) {
        std::unique_ptr<Overlay>& overlay = m_overlays[view];
        if (!overlay) overlay = std::make_unique<Overlay>(*view);
        overlay->Update(m_host);
    }
}
