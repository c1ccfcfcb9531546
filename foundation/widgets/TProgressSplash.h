#pragma once

#include <QSplashScreen>
#include <functional>

class QHBoxLayout;
class QLabel;
class QVBoxLayout;
class TPButton;
class xSplitTextProgressBar;

/// Small progress window for work on the GUI thread: it repaints at each setValue. With a parent it
/// blocks that window.
class TProgressSplash : public QSplashScreen {
    Q_OBJECT
public:
    explicit TProgressSplash(QString text, QWidget* parent = nullptr);
    explicit TProgressSplash(const QPixmap& pixmap, QWidget* parent = nullptr);

    void setTitle(QString text);
    /// Shown in the bar in place of the percentage.
    void setSecondLine(QString text);
    /// Below 100 the window shows itself; at 100 it hides unless it is to stay. Ignored after a cancel.
    void setValue(int value, bool keepAtEnd = false);
    void setColor(QColor color);
    void SetProgressStyle(const QColor& background, const QColor& band);

    /// Shows a cancel button and forgets an earlier cancel.
    void SetCancelEnabled(bool enabled);
    /// Called once after a cancel, from the event loop.
    void SetCancelCallback(std::function<void()> callback) { cancelCallback = std::move(callback); }
    bool IsCanceled() const { return cancelRequested; }

public slots:
    void setValueSlot(QString text, double value);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override { QWidget::resizeEvent(event); }
    void drawContents(QPainter* painter) override;

private:
    void ConfigureWindow(QWidget* parent);
    void InitializeUi(const QString& text);
    void ApplyProgressStyle();
    void UpdateLayout();
    void HandleCancelClicked();

    QColor bandColor;
    QColor backgroundColor;
    QString secondLineText;
    QVBoxLayout* mainLayout = nullptr;
    QHBoxLayout* buttonLayout = nullptr;
    QLabel* titleLabel = nullptr;
    xSplitTextProgressBar* progressBar = nullptr;
    TPButton* cancelButton = nullptr;
    bool cancelEnabled = false;
    bool cancelRequested = false;
    std::function<void()> cancelCallback;
};
