/*
 * Measures how far each point of the moved surface lies from the other one and shows the result in
 * a modal dialog. Distances fills m_far once, in the constructor; later only the colours, the
 * figures and the region change. Mouse events of the view come in through eventFilter, which edits
 * the corners and calls ShowRegion, or calls Scale for the wheel. The value `missing` runs through
 * all of this: Figures leaves it out, the colour table paints it grey, and ShowRegion gives it to
 * points outside the region. Accepting the dialog means agreement, rejecting it means that the
 * user wants to edit.
 */
#include "VexelCAD/tools/registration/RegistrationError.h"

#include <vtkColorTransferFunction.h>

#include <QDialog>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>
#include <numeric>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/library/matching/ScanDistance.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/colors/xScalarBar.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xBackgroundOverlay.h"

using ml::vec3d;

namespace {

// Empty until OfferRegistrationPictures sets it; a dialog built before that hides its button for
// screenshots.
std::function<void(QWidget*)> savePicture;

// `missing` has to stay above `reach`, so that no measured distance is taken for it.
constexpr float reach = 5, missing = 6;  // mm

// Both meshes are brought into the world first, so the distances are in its units and the
// transforms of both objects count. Each step of the parallel loop writes only the element of its
// own point, so no lock is needed.
std::vector<float> Distances(const xMeshLabel& moved, const xMeshLabel& other) {
    const xPolyDataPtr ours = MakePolyData(), theirs = MakePolyData();
    moved.GetTransformedMesh(ours.get());
    other.GetTransformedMesh(theirs.get());
    const ml::matching::ScanDistance distance({theirs->Points(), theirs->Triangles()}, reach);
    std::vector<float> far(ours->Points().size());
    ml::alg::parallel_for(
        static_cast<long>(far.size()),
        [&](long i) {
            far[static_cast<std::size_t>(i)] =
                distance.To(ours->Points()[static_cast<std::size_t>(i)]).value_or(missing);
        },
        256);
    return far;
}

// Takes its own copy, since it erases from it. From 0.1, 0.3 and 6 the last is dropped, which
// leaves an average of 0.20, a minimum of 0.10 and a maximum of 0.30. The early return also keeps
// the average from dividing by zero.
QString Figures(std::vector<float> far) {
    std::erase_if(far, [](float value) { return value >= missing; });
    if (far.empty()) return QObject::tr("The surfaces are nowhere near each other.");
    const auto [least, most] = std::minmax_element(far.begin(), far.end());
    const auto mm = [](double value) { return QString::number(value, 'f', 2) + " mm"; };
    return QObject::tr("Average:") + ' ' +
           mm(std::accumulate(far.begin(), far.end(), 0.) / static_cast<double>(far.size())) + "    " +
           QObject::tr("Min:") + ' ' + mm(*least) + "    " + QObject::tr("Max:") + ' ' + mm(*most);
}

class TMeshRegistrationErrorWidget : public QDialog {
public:
    TMeshRegistrationErrorWidget(QWidget* parent, const xMeshLabel& from, const xMeshLabel& to, vtkMatrix4x4* move,
                                 bool isSure)
        : QDialog(parent), m_moved(&from, -1), m_other(&to, -1) {
        setObjectName("MeshRegistrationErrorWidget");
        setWindowTitle(QObject::tr("Registration Error"));
        // Has to come before Distances, which reads the transform of this copy. The object in the
        // document stays where it is.
        m_moved.AppendMatrix(move, TMatrixAppendMode::After);
        m_far = Distances(m_moved, m_other);
        auto* const column = new QVBoxLayout(this);
        if (!isSure) AddWarning(*column);
        column->addWidget(m_figures = Named(new QLabel(Figures(m_far)), "lblMetrics"));
        column->addWidget(m_view = new x3DViewWidget(this, TViewMode::RegistrationResult3D), 1);  // without document
        m_view->installEventFilter(this);
        column->addWidget(new QLabel(QObject::tr("Metrics inside a region:") + ' ' +
                                     QStringList{QObject::tr("Ctrl + Left click to add points"),
                                                 QObject::tr("Ctrl + Right click to remove last point"),
                                                 QObject::tr("Alt + Right click to remove all points")}
                                         .join(", ") +
                                     ".\n" + QObject::tr("Shift + Mouse Wheel to change colorbar scale") + '.'));
        AddButtons(*column, isSure);
        // The legend must exist before the first call of Scale, which shows the table in it.
        m_legend = new xScalarBar(m_view);
        QObject::connect(m_legend, &xScalarBar::Scaled, m_view, [this](double factor) { Scale(factor); });
        m_moved.SetVisibility(true, false);
        m_moved.SetOpacity(1, false);
        m_other.SetVisibility(true, false);
        m_other.SetOpacity(0.3, false);
        m_moved.ShowValues(m_far, m_colors);
        // A factor of 1 keeps the scale and just fills the colours and the legend for the first
        // time.
        Scale(1);
        m_view->AddActor(m_moved.GetActor(), TRenderingLayer::Scene, TActorProperties::VertexColors, 1, true);
        m_view->AddActor(m_other.GetActor(), TRenderingLayer::Scene, TActorProperties::Surface, 1, true);
        m_region.Add(m_line, xColor(0.63, 0.63, 0.64));
        m_view->AddActor(m_region.Get(0), TRenderingLayer::Overlay, TActorProperties::Surface, 1, true);
        resize(parent->size() * 0.6);
        m_view->SetViewOrientation(TViewOrientation::Front);
        QTimer::singleShot(0, m_view, [this] {  // once it has its size
            double bounds[6];
            m_moved.GetTransformedBounds(bounds);
            m_view->ResetCamera(bounds);
        });
    }
    // The view is a child widget, which Qt deletes only after the members of this class are gone.
    // The actors belong to those members, so they are taken out of the view while both still
    // exist.
    ~TMeshRegistrationErrorWidget() override {
        for (const xMeshLabel* const shown : {&m_moved, &m_other}) m_view->RemoveActor(shown->GetActor());
        m_view->RemoveActor(m_region.Get(0));
    }

protected:
    // True keeps the event from the view; false lets it through, so that plain drags and wheel
    // turns still move the camera.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Wheel) {
            const auto& wheel = static_cast<const QWheelEvent&>(*event);
            if (wheel.modifiers() != Qt::ShiftModifier) return false;
            // Both axes are added because some platforms report a wheel turned with Shift as
            // horizontal.
            Scale(wheel.angleDelta().y() + wheel.angleDelta().x() > 0 ? 1.1 : 1 / 1.1);
            return true;
        }
        if (event->type() != QEvent::MouseButtonPress) return QDialog::eventFilter(watched, event);
        const auto& press = static_cast<const QMouseEvent&>(*event);
        const bool right = press.button() == Qt::RightButton, control = press.modifiers() == Qt::ControlModifier;
        if (control && press.button() == Qt::LeftButton) {
            const double ratio = m_view->devicePixelRatioF();
            // Qt counts logical pixels from the top, the display device pixels from the bottom. In
            // a view 400 high with a ratio of 2, a click at y = 100 becomes 600. The corner is
            // kept in the world, so it holds its place there when the camera turns.
            m_corners.push_back(
                m_view->DisplayToWorld(press.pos().x() * ratio, (m_view->height() - press.pos().y()) * ratio));
        } else if (control && right && !m_corners.empty()) {
            m_corners.pop_back();
        } else if (right && press.modifiers() == Qt::AltModifier) {
            m_corners.clear();
        } else {
            return false;
        }
        ShowRegion();
        return true;
    }

private:
    static void AddWarning(QVBoxLayout& column) {
        auto* const warning = Named(
            new QLabel(QObject::tr("These surfaces differ where they should be the same. They may be of two patients, "
                                   "or of different jaws. Agree only if you know why they differ.")),
            "lblWarning");
        warning->setWordWrap(true);
        warning->setStyleSheet("color: #ffb74d; font-weight: bold;");
        column.addWidget(warning);
    }

    void AddButtons(QVBoxLayout& column, bool isSure) {
        auto* const buttons = new QHBoxLayout;
        column.addLayout(buttons);
        buttons->addStretch();
        auto* const ok = Named(new QPushButton(QObject::tr("OK")), "btnOk");
        auto* const edit = Named(new QPushButton(QObject::tr("Edit")), "btnEdit");
        auto* const save = Named(new QPushButton(QObject::tr("Save Screenshot")), "btnSaveScreenshot");
        for (QPushButton* const button : {ok, edit}) buttons->addWidget(button);
        buttons->addStretch();
        buttons->addWidget(save);
        // The Enter key agrees only when the match is sure; otherwise it leads back to editing.
        save->setVisible(static_cast<bool>(savePicture));
        (isSure ? ok : edit)->setDefault(true);
        QObject::connect(ok, &QPushButton::clicked, this, &QDialog::accept);
        QObject::connect(edit, &QPushButton::clicked, this, &QDialog::reject);
        QObject::connect(save, &QPushButton::clicked, this, [this] { savePicture(m_view); });
    }

    // The scale is the distance at the upper end of the colour bar. Steps multiply: from 1 mm one
    // turn gives 1.1 mm, and the clamp holds it between 0.1 and 5 mm.
    void Scale(double factor) {
        m_scale = std::clamp(m_scale * factor, 0.1, static_cast<double>(reach));
        const xScalarBar::Table table = xScalarBar::GetTable(0, static_cast<float>(m_scale));
        m_colors->RemoveAllPoints();
        for (const auto& [value, color] : table) m_colors->AddRGBPoint(value, color.red, color.green, color.blue);
        // What the other one doesn't show stays grey.
        const xColor& last = table.back().second;
        // The last colour of the table is held up to 5.1 mm, past the largest measured distance,
        // and grey begins at 5.5 mm. So a point at 4.9 mm keeps a colour of the scale even when
        // that ends at 1 mm, while `missing` at 6 is grey.
        m_colors->AddRGBPoint(reach + 0.1, last.red, last.green, last.blue);
        m_colors->AddRGBPoint(missing - 0.5, 0.76, 0.77, 0.78);
        m_legend->Show(QObject::tr("Error") + " [mm]", table, xScalarBar::HighEnd);
        m_view->Refresh();
    }

    /// Colours and figures are those of what is seen within the corners.
    void ShowRegion() {
        std::vector<ml::vec3f> line;
        std::vector<vec3d> seen;
        for (const vec3d& corner : m_corners) {
            line.emplace_back(corner);
            seen.push_back(m_view->WorldToDisplay(corner));
        }
        // A single corner gets a stub of 0.3 mm, so that the tube has two ends and the first click
        // can be seen.
        if (line.size() == 1) line.push_back(line.front() + ml::vec3f(0, 0, 0.3f));
        shapes::SetTube(m_line, line, line.size() > 2, 0.15);
        m_line->Modified();
        // Begins again from the full distances, since a changed region may take in points that the
        // one before had left out.
        std::vector<float> far = m_far;
        // Corners and points are compared on the display, with the camera as it is during this
        // call. Fewer than three corners enclose nothing, and then the whole surface counts.
        for (std::size_t i = 0; i < far.size() && seen.size() > 2; ++i) {
            vec3d at(m_moved.GetMesh()->Points()[i]);
            m_moved.GetTransform()->TransformPoint(at.data(), at.data());
            if (ml::geom::room_inside(seen, m_view->WorldToDisplay(at)) < 0) far[i] = missing;
        }
        m_moved.ShowValues(far, m_colors);
        m_figures->setText(Figures(std::move(far)));
        m_view->Refresh();
    }

    xMeshLabel m_moved, m_other;
    std::vector<float> m_far;  ///< for each point; `missing` where the other one shows nothing
    std::vector<vec3d> m_corners;
    vtkNew<vtkColorTransferFunction> m_colors;
    vtkNew<vtkPolyData> m_line;
    ToolActors m_region{TRenderingLayer::Overlay};
    double m_scale = 1;
    QLabel* m_figures;
    x3DViewWidget* m_view;
    xScalarBar* m_legend;
};

}  // namespace

void OfferRegistrationPictures(std::function<void(QWidget* view)> save) {
    savePicture = std::move(save);
}

// Without a space view nothing is shown and the answer is true, so callers go on as if the user
// had agreed. The call blocks until the dialog is closed.
bool ShowRegistrationErrorDialog(const xMeshLabel& from, const xMeshLabel& to, vtkMatrix4x4* move, bool isSure) {
    auto* const beside = dynamic_cast<xViewWidget*>(SpaceView());
    if (!beside) return true;
    TMeshRegistrationErrorWidget dialog(beside->window(), from, to, move, isSure);
    const auto dimmed = xBackgroundOverlay::ShowScoped(beside->window(), 0.5);
    return dialog.exec() == QDialog::Accepted;
}
