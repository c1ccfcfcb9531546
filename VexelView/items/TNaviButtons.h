#pragma once

#include <QObject>
#include <QPointer>
#include <array>

class QToolButton;
class QWidget;
class TAnimSlider;
class TLineEdit;

/// A cross of small buttons around an item, over the view that the mouse is in: arrows that move it in steps, buttons
/// for the sizes next to its own, and a slider that turns it. The owner does what they ask. Places are those of the
/// view's widget.
class TNaviButtons : public QObject {
    Q_OBJECT

public:
    enum Button : int { Enlarge = 0, Shrink = 1, Down = 2, Up = 3, Left = 4, Right = 5 };
    /// What the cross has besides its arrows.
    struct Extras {
        bool Rotation = false, Sizes = false;
    };

    ~TNaviButtons() override;

    /// Opens the cross when the mouse comes to its centre, and closes it when it goes away. `degrees`: where the slider
    /// stands when the cross opens.
    void Follow(QWidget& view, QPoint mouse, QPointF centre, Extras extras, double degrees);
    /// An open cross in this view goes with its item.
    void MoveTo(const QWidget& view, QPointF centre);
    void hideNaviButtons();
    bool IsOpen() const { return m_view; }
    void setCurrentRotation(double degrees);  ///< emits nothing

signals:
    void naviButtonSignal(int button);
    void naviRotatePressed();
    void naviRotationSignal(int degrees);
    void naviRotateReleased();

private:
    QRect Area(QPointF centre) const;
    void Create(QWidget& view);
    void Place(QPointF centre);

    QPointer<QWidget> m_view;  // while the cross is open
    Extras m_extras;
    // They belong to the view that they lie on, and go with it.
    std::array<QPointer<QToolButton>, 6> m_buttons;
    QPointer<TAnimSlider> m_slider;
    QPointer<TLineEdit> m_angle;
};
