/*
 * Holds the elements that show text, lines, gaps and pictures, and the field for typing. Each
 * reads its values by place in the constructor and subscribes to the changes it can follow. The
 * picture has several sources, and each ends in ShowPicture, where m_draw comes before m_picture.
 * Mouse and wheel events on it go through Touch to a function of the parameter object.
 */
#include "VexelCAD/gui/params/TToolLabels.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QRegularExpressionValidator>
#include <QResizeEvent>
#include <QStyle>
#include <QWheelEvent>
#include <array>

#include "foundation/widgets/Icons.h"

TToolMultiLineLabel::TToolMultiLineLabel(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QLabel(parent), ToolElement(params, methods, 4, 11) {
    constexpr std::array alignments{Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
    const bool title = m_element.Get(6, false), border = m_element.Get(5, false);
    setWordWrap(!m_element.Get(7, false));
    setProperty("transparent", true);
    if (title) setProperty("mainFrameTitle", true);
    if (border && !title) setProperty("bottomBorder", true);
    QFont look = font();
    look.setBold(m_element.Get(12, false) || title);
    setFont(look);
    // An index into alignments: 2 centres the text across, and a number outside 0 to 3 leaves the
    // label's own alignment.
    if (const int alignment = m_element.Get(9, 0); alignment >= 0 && alignment < int(alignments.size()))
        setAlignment(alignments[std::size_t(alignment)] | Qt::AlignVCenter);
    setText(m_element.Get(0, QString()));
    // A new text may need more or fewer lines at the same width, for which no resize event comes.
    m_element.On(1, this, [this] {
        setText(m_element.Get(0, QString()));
        FitHeight();
    });
    FollowVisible(this, 2, 3);
    FollowEnable(this, 8, 10);
}

void TToolMultiLineLabel::resizeEvent(QResizeEvent* event) {
    QLabel::resizeEvent(event);
    FitHeight();
}

void TToolMultiLineLabel::FitHeight() {
    // Without wrapping, the height doesn't depend on the width.
    if (!wordWrap()) return;
    setMinimumHeight(0);                                     // which the answer would keep to
    setMinimumHeight(std::max(0, heightForWidth(width())));  // without a text it is -1
}

TToolLineEdit::TToolLineEdit(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QWidget(parent), ToolElement(params, methods, 11, 12), m_text(new QLineEdit(this)) {
    auto* const layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(new QLabel(m_element.Get(6, QString()), this));
    layout->addWidget(m_text, 1);
    m_text->setObjectName("text");
    const auto read = [this] {
        // setText emits textChanged just as typing does, which would write the object's own text
        // back to it.
        const QSignalBlocker quiet(m_text);
        // setText moves the cursor to the end, so a text that is already there is left alone;
        // otherwise typing in the middle could lose its place.
        if (const auto text = m_element.Get(0, QString()); text != m_text->text()) m_text->setText(text);
    };
    const auto restrict_ = [this] {
        const auto pattern = m_element.Get(3, QString());
        // A new validator doesn't free the one before it, which would stay a child of m_text for
        // as long as the field lives.
        delete m_text->validator();
        if (!pattern.isEmpty())
            m_text->setValidator(new QRegularExpressionValidator(QRegularExpression(pattern), m_text));
    };
    read();
    restrict_();
    m_element.On(2, this, read);
    m_element.On(5, this, restrict_);
    FollowVisible(this, 7, 8);
    FollowEnable(m_text, 9, 10);
    connect(m_text, &QLineEdit::textChanged, this, [this](const QString& text) { m_element.Set(1, text); });
}

TToolLine::TToolLine(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QFrame(parent), ToolElement(params, methods, 2, 7) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setProperty("transparent", true);
    setFixedHeight(m_element.Get(4, 0));
    if (m_element.Get(3, true)) setProperty("bottomBorder", true);
    FollowVisible(this, 0, 1);
    FollowEnable(this, 5, 6);
}

// With the default policies the width is a minimum that may grow, while the height stays as given.
TToolSpacer::TToolSpacer(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QWidget(parent), ToolElement(params, methods, 2, 7), m_size(m_element.Get(3, 0), m_element.Get(4, 0)) {
    setSizePolicy(m_element.Get(5, QSizePolicy::Minimum), m_element.Get(6, QSizePolicy::Fixed));
    FollowVisible(this, 0, 1);
}

TToolImage::TToolImage(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QLabel(parent), ToolElement(params, methods, 4, 5) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAlignment(Qt::Alignment(m_element.Get(1, int(Qt::AlignCenter))));
    ReadPath();
    ReadFunction();
    m_element.On(6, this, [this] { ReadPath(); });
    // This image replaces what the path gave, until place 6 has the path read again.
    m_element.On(7, this, [this] {
        m_picture = QPixmap::fromImage(m_element.Get(8, QImage()));
        m_swatch = false;
        ShowPicture();
    });
    m_element.On(9, this, [this] { ReadFunction(); });
    m_element.On(11, this, [this] { ShowPicture(); });
    FollowVisible(this, 2, 3);
}

void TToolImage::ReadPath() {
    const auto path = m_element.Get(0, QString());
    // A path such as "rgb(255, 128, 0)" means a colour and not a file.
    const QRegularExpressionMatch rgb =
        QRegularExpression(R"(^\s*rgb\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)\s*$)").match(path);
    const QColor colour(rgb.captured(1).toInt(), rgb.captured(2).toInt(), rgb.captured(3).toInt());
    // Both tests count: without a match the captures are empty and turn into 0, 0, 0, a valid
    // black. A match with a 300 in it isn't a valid colour, and the text is then treated as an
    // icon path.
    m_swatch = rgb.hasMatch() && colour.isValid();
    if (m_swatch) {
        m_picture = QPixmap(20, 20);
        m_picture.fill(colour);
        setFixedSize(m_picture.size());
    } else {
        m_picture = path.isEmpty() ? QPixmap() : IconPixmap(path, QSize(96, 96));
    }
    ShowPicture();
}

void TToolImage::ReadFunction() {
    m_draw = m_element.Get(10, std::function<QImage(int, int)>());
    // m_draw is given the label's own height, so this sets how high the drawing gets; its width
    // follows the panel.
    if (m_draw) setFixedHeight(172);
    ShowPicture();
}

// A picture from a file or the object shrinks to the label but doesn't grow: one of 96 pixels
// becomes 60 in a width of 60 and stays 96 in 200.
void TToolImage::ShowPicture() {
    const int across = contentsRect().width();
    if (m_draw)
        setPixmap(QPixmap::fromImage(m_draw(across, height())));
    else if (m_picture.isNull() || m_swatch)
        setPixmap(m_picture);
    else
        setPixmap(m_picture.scaledToWidth(std::min(across, m_picture.width()), Qt::SmoothTransformation));
}

bool TToolImage::Touch(params::ImageTouch::Kind kind, const QPointF& at, int steps) const {
    // Looked up at each touch and not kept as m_draw is, so a new function needs no signal.
    const auto touch = m_element.Get(12, std::function<void(params::ImageTouch)>());
    // Positions count from the middle, with y downwards: in a label of 200 by 172, the point (150,
    // 86) becomes (50, 0).
    if (touch) touch({kind, at.x() - width() / 2., at.y() - height() / 2., height(), steps});
    return static_cast<bool>(touch);
}

void TToolImage::mousePressEvent(QMouseEvent* event) {
    // Qt passes a mouse event that isn't accepted on to the parent widget.
    event->setAccepted(event->button() == Qt::LeftButton && Touch(params::ImageTouch::Kind::Press, event->localPos()));
}

void TToolImage::mouseMoveEvent(QMouseEvent* event) {
    // For a move, button() is NoButton; the held ones are in buttons().
    event->setAccepted(event->buttons() & Qt::LeftButton && Touch(params::ImageTouch::Kind::Move, event->localPos()));
}

void TToolImage::mouseReleaseEvent(QMouseEvent* event) {
    event->setAccepted(event->button() == Qt::LeftButton &&
                       Touch(params::ImageTouch::Kind::Release, event->localPos()));
}

void TToolImage::wheelEvent(QWheelEvent* event) {
    // One step an event, whatever the distance: 240 gives 1 and -120 gives -1. A purely sideways
    // turn gives 0 and isn't accepted.
    const int steps = event->angleDelta().y() > 0 ? 1 : event->angleDelta().y() < 0 ? -1 : 0;
    event->setAccepted(steps != 0 && Touch(params::ImageTouch::Kind::Wheel, event->position(), steps));
}

void TToolImage::resizeEvent(QResizeEvent* event) {
    QLabel::resizeEvent(event);
    // A new pixmap changes the size hint and perhaps the height, so reacting to height as well
    // could set off further redraws.
    if (event->oldSize().width() != event->size().width()) ShowPicture();
}
