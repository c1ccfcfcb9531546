/*
 * Lets the user write one formatted comment in a dialog: HTML goes in through the constructor, and
 * the caller fetches the result with Html once the dialog was accepted. The controls and the text
 * are linked both ways: a control changes the format at the cursor, and the signals of the text
 * set the controls to what the cursor stands on. Character formats run through
 * mergeFormatOnWordOrSelection, while alignment and lists change whole paragraphs.
 */
#include "VexelView/reporteditor/TTextEdit.h"

#include <QBoxLayout>
#include <QColorDialog>
#include <QComboBox>
#include <QFileDialog>
#include <QFontComboBox>
#include <QFontDatabase>
#include <QPushButton>
#include <QTextEdit>
#include <QTextList>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/pages/PageLook.h"
#include "foundation/files/WriteFile.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

TTextEdit::TTextEdit(const QString& html, const PageLook& look, QWidget* parent)
    : QDialog(parent), m_edit(Named(new QTextEdit, "commentText")) {
    QVBoxLayout* const column = dialogform::Column(*this, "commentEditor", tr("Comment"), {820, 420});
    auto* const row = new QHBoxLayout;
    row->setSpacing(2);
    column->addLayout(row);
    AddFormats(row);
    AddAlignments(row);
    AddFonts(row);
    row->addStretch();
    connect(Add(row, "importText", "import", tr("Import"), false), &QToolButton::clicked, this, &TTextEdit::ImportText);
    connect(Add(row, "exportText", "save", tr("Export to File"), false), &QToolButton::clicked, this,
            &TTextEdit::ExportText);

    // As on the page, in points of the paper.
    m_edit->setStyleSheet(
        QStringLiteral("QTextEdit { background: %1; color: %2; font-family: Roboto; font-size: %3pt; }")
            .arg(look.Background.name(), look.Font.name())
            .arg(qRound(look.Points())));
    m_edit->setHtml(html);
    column->addWidget(m_edit, 1);

    dialogform::AddAnswers(*this, column);
    m_edit->setFocus();
    // Both signals are sent by hand so that the controls show the format from the start, without
    // waiting for the first move of the cursor. This has to follow the Add calls, which make the
    // connections.
    emit m_edit->currentCharFormatChanged(m_edit->currentCharFormat());
    emit m_edit->cursorPositionChanged();
}

QString TTextEdit::Html() const {
    // QTextEdit returns a full HTML document even for no text, so blank text is turned into an
    // empty string that callers can test for.
    return m_edit->toPlainText().trimmed().isEmpty() ? QString() : m_edit->toHtml();
}

QToolButton* TTextEdit::Add(QBoxLayout* row, const char* name, const QString& icon, const QString& hint,
                            bool checkable) {
    QToolButton* const button = page::IconButton(row, name, icon, hint, checkable);
    button->setFocusPolicy(Qt::NoFocus);  // it stays with the text
    return button;
}

void TTextEdit::AddFormats(QBoxLayout* row) {
    QToolButton* const bold = Add(row, "bold", "BL13", tr("Bold"), true);
    QToolButton* const italic = Add(row, "italic", "BL15", tr("Italic"), true);
    QToolButton* const underline = Add(row, "underline", "BL14", tr("Underline"), true);
    bold->setShortcut(QKeySequence("Ctrl+B"));
    italic->setShortcut(QKeySequence("Ctrl+I"));
    underline->setShortcut(QKeySequence("Ctrl+U"));
    // Wraps a setter into a click handler. The format starts empty and carries one property only,
    // so merging it leaves the rest alone: an italic word made bold stays italic.
    const auto merge = [this](auto set) {
        return [this, set](bool on) {
            QTextCharFormat format;
            set(format, on);
            mergeFormatOnWordOrSelection(format);
        };
    };
    // Clicked comes from the user only, not from setChecked. The update below can therefore set
    // the buttons without writing a format back into the text.
    connect(bold, &QToolButton::clicked, this,
            merge([](QTextCharFormat& format, bool on) { format.setFontWeight(on ? QFont::Bold : QFont::Normal); }));
    connect(italic, &QToolButton::clicked, this,
            merge([](QTextCharFormat& format, bool on) { format.setFontItalic(on); }));
    connect(underline, &QToolButton::clicked, this,
            merge([](QTextCharFormat& format, bool on) { format.setFontUnderline(on); }));
    connect(m_edit, &QTextEdit::currentCharFormatChanged, this, [=](const QTextCharFormat& format) {
        bold->setChecked(format.font().bold());
        italic->setChecked(format.fontItalic());
        underline->setChecked(format.fontUnderline());
    });
    connect(Add(row, "textColor", "ik_paint", tr("Font color"), false), &QToolButton::clicked, this,
            &TTextEdit::textColor);
}

void TTextEdit::AddAlignments(QBoxLayout* row) {
    row->addSpacing(10);
    const struct {
        const char* Name;
        const char* Icon;
        QString Hint;
        Qt::Alignment Side;
        const char* Keys;
    } sides[] = {{"alignLeft", "BL16", tr("Align left"), Qt::AlignLeft | Qt::AlignAbsolute, "Ctrl+L"},
                 {"alignCentre", "BL17", tr("Centre"), Qt::AlignHCenter, "Ctrl+E"},
                 {"alignRight", "BL18", tr("Align right"), Qt::AlignRight | Qt::AlignAbsolute, "Ctrl+R"},
                 {"justify", "BL19", tr("Justify"), Qt::AlignJustify, ""}};
    for (const auto& side : sides) {
        QToolButton* const button = Add(row, side.Name, side.Icon, side.Hint, true);
        button->setShortcut(QKeySequence(side.Keys));
        const auto show = [this, button, at = side.Side] {
            // AlignAbsolute is taken off both sides before comparing, so left matches whether or
            // not the text reports that flag.
            button->setChecked((m_edit->alignment() & Qt::AlignHorizontal_Mask & ~Qt::AlignAbsolute) ==
                               (at & ~Qt::AlignAbsolute));
        };
        connect(button, &QToolButton::clicked, this, [this, at = side.Side] {
            m_edit->setAlignment(at);
            // Setting the alignment doesn't move the cursor, so the signal is sent by hand. It
            // unchecks the other three buttons, and checks this one again if the click on it had
            // just unchecked it.
            emit m_edit->cursorPositionChanged();
        });
        connect(m_edit, &QTextEdit::cursorPositionChanged, button, show);
    }
}

void TTextEdit::AddFonts(QBoxLayout* row) {
    row->addSpacing(10);
    auto* const style = Named(new QComboBox, "comboStyle");
    // The order is tied to textStyle: entry 0 ends the list, and entry n takes element n - 1 of
    // the array there.
    style->addItems({tr("Standard"), tr("Bullet List (Disc)"), tr("Bullet List (Circle)"), tr("Bullet List (Square)"),
                     tr("Ordered List (Decimal)"), tr("Ordered List (Alpha lower)"), tr("Ordered List (Alpha upper)"),
                     tr("Ordered List (Roman lower)"), tr("Ordered List (Roman upper)")});
    connect(style, qOverload<int>(&QComboBox::activated), this, &TTextEdit::textStyle);
    row->addWidget(style);
    auto* const family = Named(new QFontComboBox, "comboFont");
    family->setMaximumWidth(adjustWidth(190));
    family->setCurrentFont(QFont("Roboto"));
    // Sent only when the user picks or enters a family, so setCurrentFont in the update below
    // doesn't change the text.
    connect(family, &QComboBox::textActivated, this, [this](const QString& name) {
        QTextCharFormat format;
        format.setFontFamily(name);
        mergeFormatOnWordOrSelection(format);
    });
    row->addWidget(family);
    auto* const size = Named(new QComboBox, "comboSize");
    size->setEditable(true);
    for (const int points : QFontDatabase::standardSizes()) size->addItem(QString::number(points));
    connect(size, &QComboBox::textActivated, this, [this](const QString& text) {
        const double points = text.toDouble();
        // The box is editable and may hold anything: "abc" converts to 0 and is ignored, and the
        // negated comparison also turns away NaN. A size of 500 is cut to 200.
        if (!(points > 0)) return;
        QTextCharFormat format;
        format.setFontPointSize(std::min(points, 200.));
        mergeFormatOnWordOrSelection(format);
    });
    row->addWidget(size);
    const auto show = [=, this](const QTextCharFormat& format) {
        // Text without a size of its own is drawn in the document's default font, so the size is
        // taken from there; otherwise the box would show a size that isn't the one seen.
        const QFont font =
            format.hasProperty(QTextFormat::FontPointSize) ? format.font() : m_edit->document()->defaultFont();
        family->setCurrentFont(format.hasProperty(QTextFormat::FontFamily) ? format.font() : font);
        // Rounded for display only: text of 10.5 points shows 11 and keeps its size until the user
        // picks another.
        size->setEditText(QString::number(qRound(font.pointSizeF())));
    };
    connect(m_edit, &QTextEdit::currentCharFormatChanged, this, show);
}

void TTextEdit::mergeFormatOnWordOrSelection(const QTextCharFormat& format) {
    QTextCursor cursor = m_edit->textCursor();
    // This cursor is a copy, so the word is formatted without appearing selected to the user.
    if (!cursor.hasSelection()) cursor.select(QTextCursor::WordUnderCursor);
    cursor.mergeCharFormat(format);
    // The editor's own format is set as well, so that text typed next follows it, even where there
    // is no word under the cursor.
    m_edit->mergeCurrentCharFormat(format);
}

void TTextEdit::textStyle(int index) {
    static constexpr QTextListFormat::Style styles[] = {
        QTextListFormat::ListDisc,       QTextListFormat::ListCircle,     QTextListFormat::ListSquare,
        QTextListFormat::ListDecimal,    QTextListFormat::ListLowerAlpha, QTextListFormat::ListUpperAlpha,
        QTextListFormat::ListLowerRoman, QTextListFormat::ListUpperRoman};
    QTextCursor cursor = m_edit->textCursor();
    if (index == 0) {
        QTextBlockFormat block;
        // Index -1 belongs to no list, which takes the paragraphs out of theirs; merging keeps
        // their other properties.
        block.setObjectIndex(-1);
        return cursor.mergeBlockFormat(block);
    }
    // Groups the changes up to endEditBlock, so that one undo takes back all of them.
    cursor.beginEditBlock();
    QTextListFormat list;
    if (cursor.currentList()) {
        // Text that is already in a list keeps that list's indent and changes only its marker.
        list = cursor.currentList()->format();
    } else {
        QTextBlockFormat block = cursor.blockFormat();
        // The indent moves from the paragraph to the list, or it would count twice: a paragraph at
        // indent 2 gets a list at 3 and goes to 0 itself.
        list.setIndent(block.indent() + 1);
        block.setIndent(0);
        cursor.setBlockFormat(block);
    }
    // Entry 4, the decimal list, takes element 3. Index 0 has returned above, so the subtraction
    // can't go below zero.
    list.setStyle(styles[index - 1]);
    cursor.createList(list);
    cursor.endEditBlock();
}

void TTextEdit::textColor() {
    const QColor colour = QColorDialog::getColor(m_edit->textColor(), this);
    // Cancelling the colour dialog gives an invalid colour, and the text stays as it is.
    if (!colour.isValid()) return;
    QTextCharFormat format;
    format.setForeground(colour);
    mergeFormatOnWordOrSelection(format);
}

void TTextEdit::ExportText() {
    const QString path =
        dialogform::AskForFile(this, tr("Export to File"), QDir::homePath(), tr("HTML (*.html)"), ".html");
    if (path.isEmpty()) return;
    // Written as UTF-8, the encoding that ImportText expects.
    Succeeded(WriteFile(path, m_edit->toHtml().toUtf8()), tr("Error"), this);
}

void TTextEdit::ImportText() {
    const QString path = QFileDialog::getOpenFileName(this, tr("Select filename"), QDir::homePath(),
                                                      tr("Text (*.html *.htm *.rtf *.txt)"));
    if (path.isEmpty()) return;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        xError::ShowError(tr("The text can't be read: ") + file.errorString(), tr("Error"), false, this);
        return;
    }
    // Reads at most 1,048,576 bytes, so a huge file can't stall the editor; what lies beyond is
    // left out.
    const QString text = QString::fromUtf8(file.read(1 << 20));
    // The content decides, not the file's extension. Either way the imported text replaces what
    // was in the editor.
    Qt::mightBeRichText(text) ? m_edit->setHtml(text) : m_edit->setPlainText(text);
}
