#pragma once

#include <QIcon>
#include <QToolButton>
#include <functional>

/// The program's tool button. All its looks are tinted from one white picture in the colours of its
/// role, which the owner states by the boolean properties "mainToolbarButton", "wizardButton" and
/// "viewerIconButton". After a change of role the owner calls setIconStandard; other themes are followed.
class TButton : public QToolButton {
    Q_OBJECT
public:
    /// The second file is not used.
    TButton(QString iconFile, QString secondIconFile, QWidget* parent);
    explicit TButton(QWidget* parent = nullptr);

    /// Empty hover files mean the first one; the second is not used.
    void setIcons(QString first, QString second, QString hover, QString toggledHover, QString disabled);
    void setIcon(const QIcon& icon);
    /// Kept for the next recolouring; shows nothing yet.
    void setVanillaIcon(const QIcon& icon) { vanillaIcon = icon; }
    void setIconStandard();
    void makeIconBlack();
    void makeIconGreenOnToggle();
    /// Invalid colours leave the choice to the scheme.
    void makeIconCustom(QColor mainColor, QColor toggledColor, QColor backColor, bool hoverUsesMainColor,
                        bool noBackground);

    /// A whole button from one picture; sizes are scaled to the screen.
    void createColorSchemeIcons(const QString& file, QString hint, bool checkable, int width, int height,
                                bool fixedSize);
    /// The same with the text beside the icon.
    void createColorSchemeBesideIcons(const QString& file, int width, int height);

    void setIconSize(const QSize& size);
    /// The icon's height follows the button from now on.
    void setResizeableOn(QSize size);
    void resizeIconToMax();
    void macUpdateIcon();
    QString getIcon() const { return iconPath; }
    QIcon::Mode getIconModeFromButtonState() const;
    QIcon::State getIconStateFromButtonState() const;

    /// A small badge at the right of the button.
    void addAIIcon();
    void setAIIcon(QString file);

    /// Shows a swatch in place of an icon.
    void setColorToButton(QColor color);
    QColor getColor() const { return swatchColor; }

    void setHintText(QString hint);
    QString getHintText() const { return toolTip(); }
    /// Appended to hints set from now on.
    void setShortcutText(QString text) { shortcutText = text; }
    QString getShortcutText() const { return shortcutText; }
    void refreshTooltipIfHovered();
    void setTextAlign(QString text, Qt::ToolButtonStyle style);
    void enableText(bool on);
    void enableBorder(QString width, QString radius, QString color);

    void setPopup(QMenu* menu);
    /// The point is in the parent's coordinates.
    virtual bool isMouseOn(double* point);
    bool isUnderMouse() const;
    /// clickedSignal then comes with the press.
    void alwaysEmitClicked(bool on) { emitClickedOnPress = on; }

signals:
    void buttonLeftSignal();
    void buttonEnterSignal();
    void clickedSignal();

public slots:
    void showColorDialogue();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    bool Has(const char* role) const { return property(role).toBool(); }
    QIcon Coloured(const QIcon& icon, QSize size, QColor mainColor = {}, QColor toggledColor = {},
                   QColor backColor = {}, bool hoverUsesMainColor = false, bool noBackground = false) const;
    /// Tints now and again after each change of the theme.
    void Tint(std::function<void()> how);
    void TintSchemeIcons();
    void TintBesideIcons();
    /// What to tint: white unless the owner gave a coloured icon.
    QIcon Base() const;

    std::function<void()> tint;
    QMenu* popupMenu = nullptr;
    QString iconPath;
    QColor swatchColor;
    bool resizable = false;
    QSize resizeBaseSize;
    bool iconSizeSet = false;
    bool emitClickedOnPress = false;
    QIcon normalIcon;
    QIcon hoverIcon;
    QIcon vanillaIcon;
    QIcon givenIcon;
    bool aiIconAdded = false;
    QIcon aiIcon;
    QSize aiIconSize;
    bool hovered = false;
    QString shortcutText;
};

/// A tool button that always carries the badge.
class TAIButton : public TButton {
    Q_OBJECT
public:
    explicit TAIButton(QWidget* parent = nullptr) : TButton(parent) { addAIIcon(); }
};
