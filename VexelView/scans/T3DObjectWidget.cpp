/*
 * Builds the tile for one surface and redraws its picture only when the mesh, the colour or the
 * size of the label has changed. Resize and show events of the picture label reach updatePreview
 * through the event filter, so the first picture waits until the label has a size. Later changes
 * of the surface appear once updatePreview is called again.
 */
#include "VexelView/scans/T3DObjectWidget.h"

#include <QBoxLayout>
#include <QEvent>
#include <QLabel>

#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/T3DObjectPropertiesWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "stllib/chooser/MeshPicture.h"

T3DObjectWidget::T3DObjectWidget(TMainForm& form, TSurface& object, QWidget* parent)
    : QWidget(parent), m_object(&object) {
    setObjectName("T3DObjectWidget");
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(adjustHeight(150));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(9, 6, 9, 6);
    column->setSpacing(4);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    row->addWidget(label_name = Named(new QLabel, "label_name"), 1);
    row->addWidget(m_buttons = new T3DObjectPropertiesWidget(form));
    column->addWidget(label_image = Named(new QLabel, "label_image"), 1);
    label_image->setAlignment(Qt::AlignCenter);
    // With this policy the pixmap's size has no say in the layout. Otherwise a new picture could
    // resize the label, and the resize would ask for a new picture.
    label_image->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    label_image->installEventFilter(this);
    m_buttons->setObject3D(&object);
    setSelected(false);
}

void T3DObjectWidget::setSelected(bool selected) {
    setStyleSheet(QString("#T3DObjectWidget {border: 2px solid %1;}")
                      .arg(selected ? "rgb(" + ReadStringSetting("ColorScheme", "SelectedItem", "41, 110, 179") + ')'
                                    : "transparent"));
}

void T3DObjectWidget::hidePropertiesWidget() {
    m_buttons->hide();
}

void T3DObjectWidget::updatePreview() {
    // The pointer becomes null when the surface is destroyed, and a surface without a mesh has
    // nothing to draw.
    if (!m_object || !m_object->GetPolyObjectVTK()) return;
    m_buttons->refreshState();
    label_name->setText(
        label_name->fontMetrics().elidedText(m_object->GetDisplayText(), Qt::ElideRight, label_name->width()));
    label_name->setToolTip(m_object->GetDisplayText());
    const ItemMesh& mesh = m_object->GetPolyObjectVTK()->Mesh();
    const std::tuple picture(&mesh, m_object->GetColor().rgb(), label_image->size());
    // m_drawn is set only after this check, so a call made while the tile is hidden or too low
    // leaves the picture due for a later call.
    if (m_drawn == picture || label_image->height() < 20 || !isVisible()) return;
    m_drawn = picture;
    const auto points = mesh.Points();
    std::vector<StlTriangle> triangles;
    for (const ml::triangle_ids& ids : mesh.Triangles()) {
        StlTriangle& triangle = triangles.emplace_back();
        for (int corner = 0; corner < 3; ++corner) {
            const ml::vec3f& p = points[ids[corner]];
            triangle[corner] = {p.x, p.y, p.z};
        }
    }
    // The picture is taken from the side that the surface faces: 45 degrees above for a facing z
    // of 0 or more, otherwise 45 below.
    const double above = planmesh::Facing(mesh).z >= 0 ? 45 : -45;
    const double ratio = devicePixelRatioF();
    // Drawn in device pixels: a label of 100 x 80 at a ratio of 2 gives 200 x 160, which the ratio
    // set below shows as 100 x 80 again.
    QImage image =
        stllib::drawPart(triangles, label_image->size() * ratio, m_object->GetColor(), {.turn = 0, .above = above});
    image.setDevicePixelRatio(ratio);
    label_image->setPixmap(QPixmap::fromImage(image));
}

void T3DObjectWidget::mousePressEvent(QMouseEvent* event) {
    QWidget::mousePressEvent(event);
    emit clicked();
}

bool T3DObjectWidget::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show) updatePreview();
    return QWidget::eventFilter(watched, event);
}
