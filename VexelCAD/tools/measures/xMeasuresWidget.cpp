#include "VexelCAD/tools/measures/xMeasuresWidget.h"

#include <QApplication>
#include <QColorDialog>
#include <QInputDialog>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/tools/measures/MeasureMenu.h"
#include "VexelCAD/tools/measures/MeasuresInView.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

xMeasuresWidget::xMeasuresWidget(TCADObjectType type) : xWidget(false), m_measure{.type = type} {
    m_parts.Add(m_actors);
    m_actors.Add(m_shape, m_measure.color);
    Bind(m_params.Color, [this] { ChooseColor(); });
    Bind(m_params.Delete, [this] { Delete(); });
    Show();
}

void xMeasuresWidget::Start(TCADObjectType type) {
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty("Type", static_cast<int>(type));
    xDocument::GetInputMode()->SetTool(Kind, std::move(parameters), TToolLayer::Top, true, nullptr, true);
}

QString xMeasuresWidget::GetLabel() const {
    return m_measure.type == xMeasure::Angle        ? QObject::tr("Angle Measure")
           : m_measure.type == xMeasure::Annotation ? QObject::tr("Annotation Measure")
                                                    : QObject::tr("Distance Measure");
}

std::optional<xMeasuresWidget::End> xMeasuresWidget::FindEnd(int x, int y, const xViewWidget& view) const {
    std::optional<End> found;
    double nearest = 10 * view.GetPixelRatio();
    const std::vector<xMeasure>& all = xMeasures::GetAll();
    for (std::size_t i = 0; i < all.size(); ++i)
        for (std::size_t k = 0; all[i].visible && all[i].IsFinalized() && k < all[i].points.size(); ++k) {
            const ml::vec3d at = view.WorldToDisplay(ml::vec3d(all[i].points[k]));
            if (const double away = DisplayDistance(at, at, x, y); away < nearest) {
                nearest = away;
                found = {i, k};
            }
        }
    return found;
}

/// What is placed so far, with a line on to the mouse.
void xMeasuresWidget::Show(std::optional<ml::vec3d> next) {
    xMeasure shown = m_measure;
    if (next && !shown.points.empty()) shown.points.emplace_back(*next);
    SetMeasureShape(m_shape, shown);
    m_shape->Modified();
    const std::size_t needed = xMeasure::GetNumberOfPoints(m_measure.type) - m_measure.points.size();
    SetHint(QObject::tr("Click on %n more point(s).", nullptr, static_cast<int>(needed)));
    const bool hasLast = std::ranges::count(xMeasures::GetAll(), m_last, &xMeasure::id) > 0;
    m_params.SetColorEnable(hasLast);
    m_params.SetDeleteEnable(hasLast);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeasuresWidget::Finalize() {
    if (m_measure.type == xMeasure::Annotation)
        m_measure.annotation =
            QInputDialog::getMultiLineText(QApplication::activeWindow(), GetLabel(), QObject::tr("Annotation"))
                .trimmed();
    const ml::vec3f& text = m_measure.points.front();
    m_measure.annotationPoint = {text.x, text.y, text.z};
    // Without a text there is nothing to say.
    if (m_measure.type != xMeasure::Annotation || !m_measure.annotation.isEmpty()) {
        xMeasures::Add(m_measure);
        m_last = xMeasures::GetAll().back().id;
    }
    m_measure.points.clear();
    Show();
}

/// The measurement shows each colour that the user tries.
void xMeasuresWidget::ChooseColor() {
    const std::vector<xMeasure> before = xMeasures::GetAll();
    const auto last = std::ranges::find(before, m_last, &xMeasure::id);
    if (last == before.end()) return;
    const auto colored = [&](const QColor& color) {
        std::vector<xMeasure> all = before;
        all[last - before.begin()].color = xColor(color);
        return all;
    };
    QColorDialog dialog(last->color.GetQColor(), QApplication::activeWindow());
    dialog.setWindowTitle(QObject::tr("Change Color"));
    QObject::connect(&dialog, &QColorDialog::currentColorChanged, &dialog,
                     [&](const QColor& color) { xMeasures::Change(colored(color), xMeasures::Event::Color, {}); });
    const bool accepted = dialog.exec() == QDialog::Accepted;
    xMeasures::Change(before, xMeasures::Event::Color, {});
    if (accepted) xMeasures::Change(colored(dialog.selectedColor()), xMeasures::Event::Color, QObject::tr("Color"));
}

void xMeasuresWidget::Delete() {
    RemoveMeasure(std::exchange(m_last, -1));
    Show();
}

bool xMeasuresWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || keys != TModifierKeys::None) return false;
    if (m_measure.points.empty() && (m_dragged = FindEnd(x, y, *view))) {
        m_before = xMeasures::GetAll();
        m_last = m_before[m_dragged->measure].id;
        Show();
        return true;
    }
    const auto place = PickPlace(x, y, view);
    if (!place || m_measure.IsFinalized()) return false;
    m_measure.points.emplace_back(*place);
    Show();
    if (!m_measure.IsFinalized()) return true;
    // The question would keep the view from hearing of the mouse's release.
    if (m_measure.type == xMeasure::Annotation)
        dispatch([this] { Finalize(); });
    else
        Finalize();
    return true;
}

bool xMeasuresWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (!m_dragged) {
        if (!m_measure.points.empty()) Show(PickPlace(x, y, view));
        return m_measure.points.empty() && FindEnd(x, y, *view);
    }
    const auto place = PickPlace(x, y, view);
    if (!place) return true;
    std::vector<xMeasure> moved = m_before;
    xMeasure& measure = moved[m_dragged->measure];
    const ml::vec3f& end = measure.points[m_dragged->point] = ml::vec3f(*place);
    if (m_dragged->point == 0) measure.annotationPoint = {end.x, end.y, end.z};
    xMeasures::Change(std::move(moved), xMeasures::Event::Completed, {});
    return true;
}

bool xMeasuresWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!m_dragged) return false;
    m_dragged.reset();
    std::vector<xMeasure> before = std::exchange(m_before, {}), moved = xMeasures::GetAll();
    if (std::ranges::equal(before, moved, {}, &xMeasure::points, &xMeasure::points)) return true;  // only chosen
    xMeasures::Change(std::move(before), xMeasures::Event::Completed, {});
    xMeasures::Change(std::move(moved), xMeasures::Event::Completed, QObject::tr("Move Measure"));
    return true;
}

bool xMeasuresWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key == Qt::Key_Delete && m_params.Delete.Enable) return Delete(), true;
    if (key != Qt::Key_Escape) return false;
    if (m_measure.points.empty()) return Finish(), true;
    m_measure.points.clear();
    Show();
    return true;
}

void RegisterMeasureTools() {
    RegisterMeasureMenu();
    xInputMode::RegisterTool(xMeasuresWidget::Kind, [](std::unique_ptr<xObject>& parameters) {
        const QVariant type = parameters ? parameters->GetProperty("Type") : QVariant();
        return std::make_unique<xMeasuresWidget>(type.isValid() ? TCADObjectType(type.toInt()) : xMeasure::Distance);
    });
}
