/*
 * Builds the main toolbar: a logo, a line with the patient's name and groups of buttons at both
 * sides. A name of usual length stands in a label of the form; from a certain width on,
 * setPatientName hands it to handleSuperLongNames, which floats a label of its own over the
 * toolbar. longNameMode tells which label holds the name. The event filter on the form's
 * containers places the floating label again after a resize and answers requests for tool tips.
 * Logo and style sheet are renewed with each theme change.
 */
#include "foundation/widgets/TMainToolbar.h"

#include <QApplication>
#include <QHelpEvent>
#include <QLabel>
#include <QLayout>
#include <QToolTip>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

QPixmap Logo() {
    const QString name = "res:vexel5-opener/logo.png";
    const int height = ReadIntegerSetting("MainSettings", "qvStyle", 0) == 1 ? 40 : 35;
    // Fits the picture into the box without distorting it: at scale 1 and height 35, a logo of 400
    // by 100 becomes 140 by 35.
    const QSize size = IconSize(name).scaled(adjustSz({650, height}), Qt::KeepAspectRatio);
    return IconPixmap(name, size, SchemeColor(&TColorScheme::ToolbarTextColor));
}

void FitToText(TButton* button, const QString& text) {
    // At scale 1 a text 100 wide gives a button of 120, while one 60 wide gives 80 and is raised
    // to 90.
    const int width = button->fontMetrics().horizontalAdvance(text) + adjustWidth(20);
    button->setFixedSize(std::max(width, adjustWidth(90)), adjustHeight(60));
}

}  // namespace

TMainToolbar::TMainToolbar(QWidget* parent)
    : QToolBar(parent),
      contentWidget(new QWidget(this)),
      ui(new Ui_mainToolbarForm),
      longNameLabel(new QLabel(this)),
      ellipsisLabel(new QLabel("...", this)) {
    contentWidget->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    ui->setupUi(contentWidget);
    // These containers lie over the toolbar and get the events first, so the toolbar has to watch
    // them.
    for (QWidget* watched : {contentWidget, ui->leftButtons, ui->rightButtons, ui->titleWiget})
        watched->installEventFilter(this);
    setContentsMargins(0, 0, 0, 0);
    addWidget(contentWidget);
    setIconSize(adjustSz({40, 40}));
    setMovable(false);
    setFloatable(false);

    const auto applyTheme = [this] {
        const QPixmap logo = Logo();
        setMainLabel({}, &logo, nullptr);
        setFileStylesheet("global_opener_stylesheet.txt", this);
    };
    // Run once by hand, as the signal comes only with a later change.
    applyTheme();
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, applyTheme);
    longNameLabel->setProperty("toolbarTitle", true);
    longNameLabel->hide();
    ellipsisLabel->setProperty("toolbarTitle", true);
    ellipsisLabel->setFixedWidth(adjustWidth(20));
    ellipsisLabel->hide();
}

TMainToolbar::~TMainToolbar() {
    // The form object only points to its widgets. They are children of contentWidget and go with
    // it, and deleting that takes it off its parent.
    delete ui;
    delete contentWidget;
}

void TMainToolbar::setMainLabel(const QString& text, const QPixmap* pixmap, const QPixmap*) {
    if (pixmap)
        ui->titleLbl->setPixmap(*pixmap);
    else
        ui->titleLbl->setText(text);
    QFont font("Roboto Light Regular");
    font.setPixelSize(adjustHeight(16));
    ui->titleLbl->setFont(font);
}

void TMainToolbar::addButton(TButton* button, bool left) {
    (left ? ui->horizontalLayout_4 : ui->horizontalLayout_6)->addWidget(button);
    // The list serves resizeAllButtons and the search for tool tips, so a button added to the
    // layout alone would miss both.
    buttons.append(button);
}

void TMainToolbar::initButtonAppearance(TButton* button, QString text) {
    button->setHintText(text);
    button->setTextAlign(text, Qt::ToolButtonTextUnderIcon);
    button->setIconSize(adjustSz({32, 32}));
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Minimum);
    FitToText(button, text);
    // Connecting by name fails only at run time with a warning, so the parent is first asked
    // whether it has this slot.
    if (parent() && parent()->metaObject()->indexOfSlot("InfoChangeOnButtonEnter()") >= 0)
        connect(button, SIGNAL(buttonEnterSignal()), parent(), SLOT(InfoChangeOnButtonEnter()));
}

void TMainToolbar::resizeAllButtons() {
    for (TButton* button : qAsConst(buttons)) FitToText(button, button->text());
}

void TMainToolbar::setPatientName(const QString& name) {
    // replace changes the string it is called on, hence the copy.
    const QString shown = QString(name).replace("  ", " ");
    // The font from the style sheet must be in place before the text is measured.
    ui->patientNameLbl->ensurePolished();
    ui->patientNameLbl->setMinimumHeight(ui->patientNameLbl->fontMetrics().height());  // also while it is empty
    const int width = ui->patientNameLbl->fontMetrics().horizontalAdvance(shown);
    // At scale 1 a name 499 wide stays in the form and one of 500 floats.
    longNameMode = width >= adjustWidth(500);
    if (longNameMode) {
        handleSuperLongNames(shown);
        return;
    }
    int area = std::clamp(width, adjustWidth(470), adjustWidth(650));
    // The area grows with a wide logo, up to 650. The pixmap counts device pixels: 1040 at a ratio
    // of 2 is 520 wide, so with a name of 200 the area goes from 470 to 520. Both labels get the
    // same width.
    if (const QPixmap logo = ui->titleLbl->pixmap(Qt::ReturnByValue); !logo.isNull())
        area = std::max(area, std::min(qRound(logo.width() / logo.devicePixelRatio()), adjustWidth(650)));
    ui->patientNameLbl->setFixedWidth(area);
    ui->titleLbl->setFixedWidth(area);
    ui->patientNameLbl->setText(shown);
    longNameLabel->hide();
    ellipsisLabel->hide();
}

QString TMainToolbar::getPatientName() const {
    // The label of the form is emptied in long mode, so the text must come from the one in use.
    return (longNameMode ? longNameLabel : ui->patientNameLbl)->text();
}

void TMainToolbar::handleSuperLongNames(QString name) {
    const int wanted = ui->patientNameLbl->fontMetrics().horizontalAdvance(name);
    // With a toolbar of 1200, 350 for each group of buttons and a scale of 1, 495 stay free. A
    // name 600 wide is then cut to 495, aligned left to keep its beginning, and followed by the
    // dots.
    const int free = std::max(0, width() - ui->leftButtons->width() - ui->rightButtons->width() - adjustWidth(5));
    const int shown = std::min(wanted, free);
    longNameLabel->setFont(ui->patientNameLbl->font());
    // The floating label is a child of the toolbar, so the position of the line is converted to
    // the toolbar's coordinates.
    const QPoint line = ui->patientNameLbl->mapTo(this, QPoint(0, 0));
    longNameLabel->setGeometry(qRound(width() / 2.0 - shown / 2.0), line.y(), shown, ui->patientNameLbl->height());
    longNameLabel->setText(name);
    longNameLabel->setAlignment(Qt::AlignVCenter | (wanted > free ? Qt::AlignLeft : Qt::AlignHCenter));
    longNameLabel->setToolTip(name);
    // Emptied so that the name is not drawn twice; the label still gives the line its place and
    // height.
    ui->patientNameLbl->setText({});
    longNameLabel->raise();
    longNameLabel->show();
    ellipsisLabel->setVisible(wanted > free);
    if (wanted <= free) return;
    ellipsisLabel->setFixedHeight(longNameLabel->height());
    // right() is the last pixel of the label, so the dots begin one further.
    ellipsisLabel->move(longNameLabel->geometry().right() + 1, longNameLabel->y());
    ellipsisLabel->raise();
}

bool TMainToolbar::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::ToolTip) {
        // The request may reach a container instead of a button, so the button is looked up by the
        // global position. Returning true ends the handling; with no match the event takes its
        // normal way.
        const QPoint at = static_cast<QHelpEvent*>(event)->globalPos();
        for (TButton* button : qAsConst(buttons)) {
            if (!button || !button->isVisible() || button->toolTip().isEmpty()) continue;
            if (!button->rect().contains(button->mapFromGlobal(at))) continue;
            QToolTip::showText(at, button->toolTip(), button);
            return true;
        }
    }
    // The floating name follows once the layout has placed its line.
    if (event->type() == QEvent::Resize && longNameMode)
        QMetaObject::invokeMethod(
            this, [this] { handleSuperLongNames(getPatientName()); }, Qt::QueuedConnection);
    return QToolBar::eventFilter(watched, event);
}
