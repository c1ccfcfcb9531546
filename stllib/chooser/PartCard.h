#pragma once

#include <QFrame>
#include <QImage>
#include <memory>

#include "stllib/store/stl.h"

class QLabel;
class QToolButton;

namespace stllib {

/// A part's picture with its name. It is drawn when it is first seen at its size.
class PartCard : public QFrame {
    Q_OBJECT

public:
    explicit PartCard(const QString& title, QWidget* parent = nullptr);

    using Mesh = std::shared_ptr<const std::vector<StlTriangle>>;
    void Show(const QString& name, const QColor& colour, Mesh mesh);
    /// `hint` says why there is nothing to see.
    void Clear(const QString& hint);

    /// Whether the part is seen in the plan. Hidden where there is no plan.
    QToolButton* visibility;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QLabel *m_title, *m_name;
    QWidget* m_space;
    QString m_hint;
    QColor m_colour;
    Mesh m_mesh;
    QImage m_picture;
};

}  // namespace stllib
