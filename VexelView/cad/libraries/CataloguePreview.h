#pragma once

#include <vtkActor.h>
#include <vtkSmartPointer.h>

#include <QImage>
#include <QWidget>
#include <map>

#include "VexelCAD/library/ml/vec3.h"
#include "VexelView/cad/libraries/Catalogue.h"

/// Shows an entry's bodies, which the mouse turns and the wheel brings nearer, or a text. Each name of
/// bodies has a row that lets them shine through or hides them, which stays so for the next entry.
class CataloguePreview : public QWidget {
public:
    explicit CataloguePreview(QWidget* parent, const Catalogue::View& view = {});
    void Show(const std::vector<Catalogue::Body>& bodies);
    void Show(const QString& text);
    /// From the same side, as near.
    void LookLike(const CataloguePreview& other);
    /// The user has turned it, or brought it nearer.
    std::function<void()> Turned;

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override { Draw(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void Draw();
    void Turn();
    void AddRow(const QString& name, double opacity, const std::vector<vtkActor*>& actors);

    struct Look {
        bool visible;
        double opacity;
    };
    std::map<QString, Look> m_looks;
    QWidget* m_rows = nullptr;
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
    QString m_text;
    QImage m_picture;
    std::vector<std::pair<QString, ml::vec3d>> m_labels;  ///< where they belong
    std::vector<ml::vec3d> m_labelPlaces;                 ///< in the picture
    QPoint m_last;
    const QString m_title;
    const bool m_isLying;
    double m_turn = -60, m_tilt, m_zoom;
};
