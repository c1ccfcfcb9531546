/*
 * Declares the tiles of the layout chooser: a common base with picture, selection and input, one
 * tile for a single view and one with a menu of several. Whoever owns the tiles listens to
 * layoutSelected, clears the old mark with deselect() and can match a tile to a view through
 * getTypes(). A new kind of tile has to supply getTypes() and Activate() and report its choice
 * through handleSelected().
 */
#pragma once

#include <QMap>
#include <QVector>
#include <QWidget>

#include "VexelView/scene/ViewTypes.h"

class QLabel;
class QMenu;
class QToolButton;
class QVBoxLayout;

/// A picture in the layout chooser that stands for one arrangement of the views, or for several.
class TChangeLayoutBaseWidget : public QWidget {
    Q_OBJECT

public:
    /// `icon`: a name of the icon table.
    TChangeLayoutBaseWidget(const QString& icon, QWidget* parent);

    // Changes only the mark and the picture; no signal is emitted, so a receiver of layoutSelected
    // can call it without a loop.
    void select();
    void deselect();
    bool IsSelected() const { return selected; }
    virtual QVector<TDesktopView> getTypes() const = 0;

signals:
    // Sent before the tile is marked, also if it is selected already.
    void layoutSelected(TDesktopView view);

protected:
    void handleSelected(TDesktopView view);
    virtual void Activate() = 0;  ///< by mouse or keyboard
    bool event(QEvent* event) override;
    // Any mouse button counts, and already on pressing.
    void mousePressEvent(QMouseEvent*) override { Activate(); }
    void keyPressEvent(QKeyEvent* event) override;

    // Holds the picture; subclasses add their caption or button below it.
    QVBoxLayout* column;

private:
    void ShowPicture();

    QString icon;
    QLabel* label_image;
    bool selected = false;
    bool hovered = false;
};

class TChangeLayoutImageWidget : public TChangeLayoutBaseWidget {
    Q_OBJECT

public:
    TChangeLayoutImageWidget(const QString& caption, const QString& icon, TDesktopView view, QWidget* parent);
    QVector<TDesktopView> getTypes() const override { return {view}; }

protected:
    void Activate() override { handleSelected(view); }

private:
    TDesktopView view;
};

/// Opens a menu of arrangements.
class TChangeLayoutImageButtonWidget : public TChangeLayoutBaseWidget {
    Q_OBJECT

public:
    TChangeLayoutImageButtonWidget(const QString& caption, const QString& icon,
                                   const QMap<QString, TDesktopView>& views, QWidget* parent);
    // In the order of the captions, like the menu.
    QVector<TDesktopView> getTypes() const override { return views.values().toVector(); }

protected:
    void Activate() override;

private:
    QMap<QString, TDesktopView> views;
    QToolButton* button;
};
