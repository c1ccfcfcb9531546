/*
 * Builds a dialog of four tabs over the report that the editor holds and writes the user's choices
 * back into it. The controls start from the report's present values. Options and header fields
 * leave a closure each in m_apply, while the paper is kept in m_size, in millimetres, whatever
 * unit is shown. Apply runs the closures, takes over resolution and paper, moves the items to fit
 * a new sheet, stores the defaults and refreshes the editor. Close drops what was not applied,
 * except the logo, which changes as soon as it is chosen.
 */
#include "VexelView/reporteditor/ReportSettingsDialog.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPageSize>
#include <QPushButton>
#include <QTabWidget>

#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/ReportDefaults.h"
#include "VexelView/reporteditor/TTemplateEditor.h"
#include "foundation/widgets/ColorButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"

ReportSettingsDialog::ReportSettingsDialog(TTemplateEditor& editor)
    : QDialog(editor.window()), m_editor(editor), m_tabs(new QTabWidget) {
    QVBoxLayout* const column = dialogform::Column(*this, "configureDlg", tr("Report Settings"), {760, 680});
    m_tabs->setObjectName("tabWidget");
    column->addWidget(m_tabs, 1);
    // The order of these calls is the order of the tabs.
    AddOptions();
    AddHeader();
    AddLogo();
    AddPaper();

    auto* const answers = new QHBoxLayout;
    column->addLayout(answers);
    answers->addStretch();
    connect(dialogform::Button(answers, "applyBtn", tr("Apply")), &QPushButton::clicked, this,
            &ReportSettingsDialog::Apply);
    connect(dialogform::Button(answers, "cancelButton", tr("Close")), &QPushButton::clicked, this, &QDialog::reject);
    answers->addStretch();
}

// The page belongs to the tab widget once it is added; the caller only fills the form.
QFormLayout* ReportSettingsDialog::AddTab(const char* name, const QString& title) {
    auto* const page = Named(new QWidget, name);
    auto* const form = new QFormLayout(page);
    form->setContentsMargins(12, 18, 12, 12);
    form->setHorizontalSpacing(24);
    form->setVerticalSpacing(10);
    m_tabs->addTab(page, title);
    return form;
}

void ReportSettingsDialog::AddOptions() {
    QFormLayout* const form = AddTab("optionsTab", tr("Options"));
    PageLook& look = m_editor.Content().Look;
    // The three helpers work alike: make a control, show the present value, leave a closure in
    // m_apply. `value` stays bound to the field inside the report, so the field changes only when
    // Apply runs the closure, and the report has to live as long as the dialog can be applied.
    const auto colour = [&](const char* name, const QString& text, QColor& value) {
        auto* const button = Named(new TColorButton, name);
        button->setColor(value);
        button->setFixedWidth(adjustWidth(90));
        form->addRow(text, button);
        m_apply.push_back([button, &value] { value = button->color(); });
    };
    const auto on = [&](const char* name, const QString& text, bool& value) {
        auto* const box = Named(new TSwitcher(TSwitcher::PlainSwitch, nullptr), name);
        box->setChecked(value);
        form->addRow(text, box);
        m_apply.push_back([box, &value] { value = box->isChecked(); });
    };
    const auto number = [&](const char* name, const QString& text, int least, int& value) {
        auto* const box = Named(new WholeNumberBox, name);
        // The range comes before the value because a spin box forces its value into the range. A
        // stored value outside it is shown at the nearest limit, and Apply then writes that limit
        // back.
        box->setRange(least, 99);
        box->setValue(value);
        box->setFixedWidth(adjustWidth(90));
        form->addRow(text, box);
        m_apply.push_back([box, &value] { value = box->value(); });
    };
    colour("backColorBtn", tr("Background color"), look.Background);
    colour("fontColorBtn", tr("Font color"), look.Font);
    colour("borderColorBtn", tr("Border color"), look.Border);
    colour("scoutColorBtn", tr("Cross label color"), look.Scout);
    colour("color2DBtn", tr("Color of measures"), look.Color2D);
    colour("color3DBtn", tr("Color of curves"), look.Color3D);
    on("showObjectsCB", tr("Show measures"), look.ShowObjects);
    on("show3DCB", tr("Show 3D Objects"), look.Show3DObjects);
    on("imageInfoCB", tr("Image Info"), look.ShowImageInfo);
    number("scoutDensitySpinBox", tr("Reference numbers position: after every ... lines"), 1, look.ScoutDensity);
    number("fontSize", tr("Font Size"), 4, look.FontSize);
    number("gridSize", tr("Grid Size"), 2, look.GridSize);
}

void ReportSettingsDialog::AddHeader() {
    QFormLayout* const form = AddTab("headerTab", tr("Header"));
    HeaderData& header = m_editor.Content().Header;
    // Labels and object names run in step with HeaderData::Fields: entry i of each belongs to the
    // same field. A new or moved field needs the same change in both arrays.
    const QString labels[] = {tr("Name:"),       tr("Id:"),       tr("Date of birth:"), tr("Study:"),
                              tr("Study Date:"), tr("Study ID:"), tr("Institution:"),   tr("Ref. Phy.:")};
    const char* const names[] = {"nameTxt",      "idTxt",      "dobTxt",         "studyTxt",
                                 "studyDateTxt", "studyIdTxt", "institutionTxt", "refPhyTxt"};
    form->addRow(QString(), new QLabel(tr("Visible")));
    // Row 0 is the heading just added, so the cast to QLabel holds only while that row stays
    // first.
    static_cast<QLabel*>(form->itemAt(0, QFormLayout::FieldRole)->widget())->setAlignment(Qt::AlignRight);
    for (std::size_t i = 0; i < HeaderData::Fields.size(); ++i) {
        const HeaderData::Field& field = HeaderData::Fields[i];
        auto* const row = new QHBoxLayout;
        auto* const edit = Named(new QLineEdit(header.*field.Text), names[i]);
        row->addWidget(edit, 1);
        // A field without a `Shown` name can't be hidden by the user. Its switch is disabled,
        // still shows Visible[i], and Apply writes the same state back.
        auto* const shown =
            Named(new TSwitcher(TSwitcher::PlainSwitch, nullptr), field.Shown ? field.Shown : "ShowHeaderId");
        shown->setChecked(header.Visible[i]);
        shown->setEnabled(field.Shown != nullptr);
        row->addWidget(shown);
        form->addRow(labels[i], row);
        // `field` may be held by reference because Fields is static; the control pointers and `i`
        // are copied, as they end with the loop pass.
        m_apply.push_back([=, &header, &field] {
            header.*field.Text = edit->text().trimmed();
            header.Visible[i] = shown->isChecked();
        });
    }
}

void ReportSettingsDialog::AddLogo() {
    QFormLayout* const form = AddTab("logoTab", tr("Logo"));
    auto* const change = Named(new QPushButton(tr("Change Logo Image")), "changeLogoBtn");
    // Push buttons in a dialog are auto-default, so Enter in a line edit could otherwise open the
    // choice of a logo.
    change->setAutoDefault(false);
    form->addRow(change);
    m_logo = Named(new QLabel, "logoLabel");
    m_logo->setFixedSize(adjustSz({560, 300}));
    m_logo->setAlignment(Qt::AlignCenter);
    m_logo->setProperty("fullBorder", true);
    form->addRow(m_logo);
    // This bypasses m_apply: the editor takes the new logo at once, and the preview is read again
    // afterwards.
    connect(change, &QPushButton::clicked, this, [this] {
        m_editor.changeLogoPressed();
        ShowLogo();
    });
    ShowLogo();
}

void ReportSettingsDialog::ShowLogo() {
    const QPixmap logo(reportdefaults::Get("LogoImage"));
    // The text goes first because a QLabel holds either text or a pixmap: a readable logo replaces
    // the message, an unreadable or unset one leaves it.
    m_logo->setText(tr("No logo was chosen."));
    if (!logo.isNull())
        m_logo->setPixmap(logo.scaled(m_logo->size() - QSize(8, 8), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}

// Paper. Films have their names in inches.

void ReportSettingsDialog::AddPaper() {
    QFormLayout* const form = AddTab("printerTab", tr("Page / Printer"));
    const Report& report = m_editor.Content();
    // From tenths of a millimetre to millimetres; Apply multiplies by 10 again.
    m_size = report.PageSize / 10;
    m_paper = Named(new QComboBox, "paperSizeCB");
    const auto add = [this](const QString& name, const QSizeF& mm) { m_paper->addItem(name, mm); };
    for (const QPageSize::PageSizeId id :
         {QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::Letter, QPageSize::Legal})
        add(QPageSize::name(id), QPageSize::size(id, QPageSize::Millimeter));
    for (const auto& [width, height] : std::initializer_list<std::pair<double, double>>{
             {8, 10}, {10, 12}, {10, 14}, {11, 14}, {14, 14}, {14, 17}, {11, 17}})
        add(QStringLiteral("%1x%2").arg(width).arg(height), QSizeF(width, height) * 25.4);
    // Custom must stay the last entry. The search below, ShowSize and ChoosePaper depend on its
    // place or on its invalid size.
    add(tr("Custom"), {});
    form->addRow(tr("Paper size"), m_paper);
    m_orientation = Named(new QComboBox, "paperOrientationCB");
    m_orientation->addItems({tr("Portrait"), tr("Landscape")});
    form->addRow(tr("Orientation"), m_orientation);
    m_unit = Named(new QComboBox, "unitCB");
    m_unit->addItems({tr("Millimeters"), tr("Inches")});
    form->addRow(tr("Unit"), m_unit);
    const auto length = [&](const char* name, const QString& text) {
        auto* const box = Named(new NumberBox, name);
        form->addRow(text, box);
        return box;
    };
    m_width = length("widthTxt", tr("Width"));
    m_height = length("heightTxt", tr("Height"));
    m_dpi = Named(new WholeNumberBox, "dpiTxt");
    m_dpi->setRange(72, 1200);
    m_dpi->setValue(report.Dpi);
    form->addRow(tr("DPI of page images"), m_dpi);

    // The list holds its sizes upright, so a wide sheet is turned before it is compared. 297 x 210
    // is looked up as 210 x 297 and finds A4. Both sides must agree to less than 1 mm; without a
    // match `known` stays at Custom.
    const bool wide = m_size.width() > m_size.height();
    m_orientation->setCurrentIndex(wide);
    int known = m_paper->count() - 1;
    for (int i = 0; i < m_paper->count() - 1; ++i) {
        const QSizeF size = m_paper->itemData(i).toSizeF(), now = wide ? m_size.transposed() : m_size;
        if (std::abs(size.width() - now.width()) < 1 && std::abs(size.height() - now.height()) < 1) known = i;
    }
    m_paper->setCurrentIndex(known);
    ShowSize();
    // activated() comes only from the user's choice, so setting the indexes above or from code
    // starts none of these slots.
    connect(m_paper, qOverload<int>(&QComboBox::activated), this, &ReportSettingsDialog::ChoosePaper);
    connect(m_orientation, qOverload<int>(&QComboBox::activated), this, [this](int landscape) {
        // Turns the sheet only if its shape disagrees with the choice. A square counts as upright,
        // and turning it changes nothing.
        if ((m_size.width() > m_size.height()) != (landscape == 1)) m_size.transpose();
        ShowSize();
    });
    connect(m_unit, qOverload<int>(&QComboBox::activated), this, &ReportSettingsDialog::ShowSize);
    for (QDoubleSpinBox* const box : {m_width, m_height})
        connect(box, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this] {
            // Reached by edits alone, since ShowSize blocks the boxes' signals. Otherwise a mere
            // change of unit would round the size: 210 mm is shown as 8.27 in, which would come
            // back as 210.06 mm.
            m_size = QSizeF(m_width->value(), m_height->value()) * (m_unit->currentIndex() == 1 ? 25.4 : 1);
        });
}

void ReportSettingsDialog::ChoosePaper() {
    const QSizeF size = m_paper->currentData().toSizeF();
    // Custom carries an invalid size, so choosing it keeps the present measures as the start for
    // editing.
    if (size.isValid() && !size.isEmpty()) m_size = m_orientation->currentIndex() == 1 ? size.transposed() : size;
    ShowSize();
}

void ReportSettingsDialog::ShowSize() {
    const bool inches = m_unit->currentIndex() == 1, custom = m_paper->currentIndex() == m_paper->count() - 1;
    const double unit = inches ? 25.4 : 1;
    const QSizeF size = m_size;
    for (const auto& [box, value] : {std::pair{m_width, size.width()}, {m_height, size.height()}}) {
        const QSignalBlocker quiet(box);
        // Decimals and range come before the value, as the box rounds and limits the value by
        // them. The limits are 50 to 1000 mm, which is 1.97 to 39.37 in.
        box->setDecimals(inches ? 2 : 1);
        box->setRange(50 / unit, 1000 / unit);
        box->setSuffix(inches ? tr(" in") : tr(" mm"));
        box->setValue(value / unit);
        box->setEnabled(custom);
    }
}

void ReportSettingsDialog::Apply() {
    Report& report = m_editor.Content();
    // Options and header first; this has to precede Save, which reads the report.
    for (const auto& apply : m_apply) apply();
    report.Dpi = m_dpi->value();
    const QSizeF before = report.PageSize, now = m_size * 10;
    if (before != now) {  // everything keeps its place on the sheet
        // Items are stretched with the sheet. From 2100 x 2970 to 2970 x 4200 both factors are
        // about 1.414, so a left edge at 210 moves to 297.
        const double x = now.width() / before.width(), y = now.height() / before.height();
        for (TPageData& page : report.Pages) {
            for (const auto& item : page.Items) {
                // A shared item is scaled with the first page only. Scaling it again for a later
                // page that lists it too would move it twice.
                if (item->IsShared() && &page != &report.Pages.front()) continue;
                const QRectF& rect = item->Rect;
                // The new rectangle is worked out in full before it is assigned, so reading
                // through `rect`, which refers to the same object, is sound here.
                item->Rect = {rect.left() * x, rect.top() * y, rect.width() * x, rect.height() * y};
                // A grid has to be laid out again after its outer rectangle has changed.
                if (auto* const grid = dynamic_cast<TCrossSection*>(item.get())) grid->LayOut();
            }
        }
        report.PageSize = now;
    }
    reportdefaults::Save(report);
    m_editor.Refresh(true);
}
