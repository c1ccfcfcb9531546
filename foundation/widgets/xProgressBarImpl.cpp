#include "foundation/widgets/xProgressBarImpl.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLayout>
#include <QProgressBar>

#include "foundation/jobs/ProgressRun.h"
#include "foundation/widgets/ProgressLook.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr int kUnseenMilliseconds = 50;

struct {
    QColor background, text;
} chosen;

void ShowRun(ProgressRun& run) {
    if (run.Wait(kUnseenMilliseconds)) return;  // a window that is gone at once only flashes
    bool cancelled = false;
    xProgressBar::detail::xProgressBarImpl window(cancelled, run.look().title, run.look().cancelable, run.look().busy,
                                                  frmmainform, &run);
    window.exec();
    run.Watch({}, {});
}

}  // namespace

void Ui_ProgressBar::setupUi(QDialog* dialog) {
    dialog->setObjectName("ProgressBar");
    dialog->setWindowTitle(QCoreApplication::translate("ProgressBar", "Form"));
    verticalLayout = new QVBoxLayout(dialog);
    verticalLayout->setObjectName("verticalLayout");
    lblLabel = new QLabel(dialog);
    lblLabel->setObjectName("lblLabel");
    verticalLayout->addWidget(lblLabel);
    pbarProgress = new QProgressBar(dialog);
    pbarProgress->setObjectName("pbarProgress");
    verticalLayout->addWidget(pbarProgress);
    gridLayout = new QGridLayout;
    gridLayout->setObjectName("gridLayout");
    verticalLayout->addLayout(gridLayout);
    pbCancel = new TPButton(dialog);
    pbCancel->setObjectName("pbCancel");
    pbCancel->setText(QCoreApplication::translate("ProgressBar", "Cancel"));
    gridLayout->addWidget(pbCancel, 0, 1);
    gridLayout->setColumnStretch(0, 1);
    gridLayout->setColumnStretch(2, 1);
}

void xProgressBar::setColorsFromOutside(const QColor& background, const QColor& text) {
    chosen = {background, text};
}

void xProgressBar::setColorsFromOutside(const unsigned char* background, const unsigned char* text) {
    setColorsFromOutside(QColor(background[0], background[1], background[2]), QColor(text[0], text[1], text[2]));
}

void xProgressBar::InstallWindow() {
    progressHooks().window = &ShowRun;
}

using xProgressBar::detail::xProgressBarImpl;

xProgressBarImpl::xProgressBarImpl(bool& cancelled, const QString& title, bool cancelable, bool busy, QWidget* parent,
                                   ProgressRun* run)
    : QDialog(parent), run(run), cancelled(cancelled) {
    cancelled = false;
    form.setupUi(this);
    setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint);
    if (parent) setWindowTitle(parent->windowTitle());

    QFont font = form.lblLabel->font();
    font.setWeight(QFont::Normal);
    font.setPixelSize(adjustHeight(13));
    form.lblLabel->setFont(font);
    const int margin = adjustWidth(16);
    const int wanted = QFontMetrics(font).horizontalAdvance(title) + 2 * margin + 4;
    const int width = std::clamp(wanted, adjustWidth(270), adjustWidth(560));
    setFixedSize(width, adjustHeight(cancelable ? 64 + 32 : 64 + 6));
    form.lblLabel->setText(QFontMetrics(font).elidedText(title, Qt::ElideRight, width - 2 * margin));
    form.lblLabel->setAlignment(Qt::AlignCenter);
    form.lblLabel->setFixedHeight(adjustHeight(24));

    form.verticalLayout->setContentsMargins(margin, adjustHeight(4), margin, 0);
    form.verticalLayout->setSpacing(adjustHeight(6));
    if (!cancelable) form.verticalLayout->setAlignment(Qt::AlignTop);
    form.gridLayout->setContentsMargins(0, adjustHeight(2), 0, adjustHeight(5));
    form.gridLayout->setSpacing(0);
    form.pbarProgress->setRange(0, busy ? 0 : 100);
    form.pbarProgress->setValue(0);
    form.pbarProgress->setTextVisible(false);
    form.pbarProgress->setFixedHeight(adjustHeight(18));

    ApplyProgressColors(chosen.background.isValid() ? chosen.background : SchemeColor(&TColorScheme::ProgressBar),
                        chosen.text.isValid() ? chosen.text : SchemeColor(&TColorScheme::ProgressBand));
    enableCancel(cancelable);
    // The window takes the keys first, so that a key pressed just before it opened doesn't cancel.
    form.pbCancel->setAutoDefault(false);
    setFocusPolicy(Qt::StrongFocus);
    setFocus();
    connect(form.pbCancel, &TPButton::clicked, this, &xProgressBarImpl::Cancel);
    if (run) run->Watch([this](int percent) { form.pbarProgress->setValue(percent); }, [this] { accept(); });
}

xProgressBarImpl::~xProgressBarImpl() = default;

void xProgressBarImpl::enableCancel(bool on) {
    form.pbCancel->setVisible(on);
}

void xProgressBarImpl::ApplyProgressColors(const QColor& background, const QColor& text) {
    setStyleSheet(progresslook::Style("QDialog", background, text));
    progresslook::StyleCancelButton(form.pbCancel, background, text);
}

void xProgressBarImpl::Cancel() {
    cancelled = true;
    if (!run) {
        reject();
        return;
    }
    form.pbCancel->setEnabled(false);
    form.lblLabel->setText(tr("Cancelling..."));
    run->Cancel();
}

void xProgressBarImpl::closeEvent(QCloseEvent* event) {
    event->ignore();
    cancelled = true;
    if (run) Cancel();
}

void xProgressBarImpl::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape) QDialog::keyPressEvent(event);
}
