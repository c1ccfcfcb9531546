/*
 * A form that edits the records of one kind of guide tool, kept as groups of an INI file. Get's
 * table describes a kind by its file, texts, settings and fields; the constructor builds the
 * widgets from it, so `m_fields` and `tool.fields` run in parallel. List fills the box of names
 * and Show loads the chosen record into the widgets, while Save checks them and writes them back.
 * After a write or a removal Changed syncs the file and has the library read the user's tools
 * again, and List then rebuilds the names.
 */
#include "stllib/chooser/GuideToolEditor.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSettings>
#include <cmath>

#include "foundation/paths/Paths.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"
#include "stllib/manager/STLLibraryManager.h"

namespace {

// One line of the form. `key` is both the name in the file and the widget's object name, by which
// Save finds number boxes; `kind` decides what MakeField makes. `usual` is shown for a number that
// the record lacks.
struct Field {
    enum Kind { Length, Angle, Lengths, Flag };
    const char *key, *label;
    Kind kind = Length;
    double usual = 0;
    const char* marks = nullptr;  ///< of a flag: older records tell it by a negative value of this one
};

struct Tool {
    const char *file, *name, *title, *question;
    // `standard` may be null, and then the form gets no "Set As Default" button.
    const char *last, *standard;        ///< settings: shown last, and what new items get
    std::vector<const char*> required;  ///< above 0, or the tool has no body
    std::vector<Field> fields;
};

// The order of the table has to be that of GuideTool, whose value is the index. The table lives as
// long as the program, so references into it may be kept, as the handler of the default button
// does. Its texts are just marked for translation; tr translates them when they're shown.
const Tool& Get(GuideTool kind) {
    static const Tool tools[]{
        {"sleeves_custom.imp",
         "ImplantSleeve",
         QT_TRANSLATE_NOOP("GuideToolEditor", "Implant sleeve"),
         QT_TRANSLATE_NOOP("GuideToolEditor", "New implant sleeve name:"),
         "LastSleeveSetting",
         nullptr,
         {"dExtSleeve", "lSlSleeve"},
         {{"dExtSleeve", "D(ext)"},
          {"dIntSleeve", "D(int)"},
          {"lSlSleeve", "L(sl)"},
          {"hSlSleeve", "H(sl)"},
          {"drillLengthSleeve", QT_TRANSLATE_NOOP("GuideToolEditor", "Drill Length"), Field::Lengths},
          {"reductionSystemSleeve", QT_TRANSLATE_NOOP("GuideToolEditor", "Reduction System")},
          {"hexagon_diameterGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Hexagon Diam.")},
          {"cylinder_hexagonGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Use Cylinder"), Field::Flag, 0,
           "hexagon_diameterGuide"},
          {"rotation_allGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Z Axis Rotation (all)"), Field::Angle},
          {"lip_heightGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Lip Size")},
          {"cut_sizeGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Cut Size")},
          {"double_cutGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Double Cut"), Field::Flag, 0, "cut_sizeGuide"},
          {"rotation_cutGuide", QT_TRANSLATE_NOOP("GuideToolEditor", "Z Axis Rotation (cut)"), Field::Angle}}},
        {"sleeves_custom.pin",
         "PinSleeve",
         QT_TRANSLATE_NOOP("GuideToolEditor", "Pin sleeve"),
         QT_TRANSLATE_NOOP("GuideToolEditor", "New pin sleeve name:"),
         "LastPinSleeveSetting",
         "LastPinSleeveUsed",
         {"dExtSleevePin", "lSlSleevePin", "lPinSleeve"},
         {{"dExtSleevePin", "D(ext)"},
          {"dIntSleevePin", "D(int)"},
          {"lPinSleeve", "L(pin)"},
          {"lSlSleevePin", "L(sl)"},
          {"dLipSleevePin", "D(lip)"},
          {"lLipSleevePin", "L(lip)"}}},
        {"models_custom.imp",
         "ImplantModel",
         QT_TRANSLATE_NOOP("GuideToolEditor", "Implant model"),
         QT_TRANSLATE_NOOP("GuideToolEditor", "New implant model name:"),
         "LastModelSetting",
         nullptr,
         {"l1Model", "d1Model"},
         {{"l1Model", "L1"},
          {"l2Model", "L2"},
          {"d1Model", "D1"},
          {"d2Model", "D2"},
          {"cutSizeModel", QT_TRANSLATE_NOOP("GuideToolEditor", "Cut Distance")},
          {"doubleCutModel", QT_TRANSLATE_NOOP("GuideToolEditor", "Double Cut"), Field::Flag, 0, "cutSizeModel"},
          {"rotation_cutModel", QT_TRANSLATE_NOOP("GuideToolEditor", "Z Axis rotation (cut)"), Field::Angle},
          {"bottomExtrusionRModel", QT_TRANSLATE_NOOP("GuideToolEditor", "Bottom Extrusion"), Field::Length, 2.2},
          {"supportRModel", QT_TRANSLATE_NOOP("GuideToolEditor", "FixedExtrusion"), Field::Length, 6.2}}},
        {"models_custom.pin",
         "PinModel",
         QT_TRANSLATE_NOOP("GuideToolEditor", "Pin model"),
         QT_TRANSLATE_NOOP("GuideToolEditor", "New pin model name:"),
         "LastPinModelSetting",
         "LastPinModelUsed",
         {"dModelPin"},
         {{"dModelPin", "D(pin)"}}}};
    return tools[static_cast<int>(kind)];
}

/// Tells the user's own tools from those of catalogues.
constexpr char Own[] = "_[CUSTOM]";

// Show and Save tell the kinds apart again by the widget's class, so a new class of widget needs a
// branch in both. What is neither a switch nor a line edit is cast to QDoubleSpinBox unchecked.
QWidget* MakeField(const Field& field) {
    if (field.kind == Field::Flag) return new TSwitcher;
    if (field.kind == Field::Lengths) {
        auto* const lengths = new QLineEdit;
        lengths->setPlaceholderText(GuideToolEditor::tr("such as 20;24;28"));
        return lengths;
    }
    auto* const number = new NumberBox;
    // Angles may be negative; Show keeps their sign but drops that of lengths.
    if (field.kind == Field::Angle) number->setRange(-360, 360);
    number->setSingleStep(field.kind == Field::Angle ? 1 : 0.1);
    number->setSuffix(field.kind == Field::Angle ? GuideToolEditor::tr("°") : GuideToolEditor::tr(" mm"));
    return number;
}

bool IsOn(const QVariant& value) {
    // An INI file gives a stored bool back as the text "true", for which toInt is 0, so that text
    // is compared as well.
    return value.toInt() == 1 || value.toString() == "true";
}

}  // namespace

GuideToolEditor::GuideToolEditor(GuideTool kind, QWidget* parent)
    : QWidget(parent),
      m_kind(kind),
      m_records(std::make_unique<QSettings>(HOMEDIR + Get(kind).file, QSettings::IniFormat)),
      m_names(Named(new QComboBox, (QByteArray("select") + Get(kind).name + "CB").constData())) {
    const Tool& tool = Get(kind);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, adjustHeight(12), 0, 0);
    row->setSpacing(adjustWidth(24));
    auto* const grid = new QGridLayout;
    grid->setVerticalSpacing(adjustHeight(7));
    grid->setColumnStretch(1, 1);
    row->addLayout(grid, 1);
    row->addWidget(new GuideToolDrawing(kind), 0, Qt::AlignTop);

    int line = 0;
    // `line` is captured by reference and moves on with the calls, so the rows follow their order.
    const auto add = [&](const QString& label, QWidget* field) {
        grid->addWidget(new QLabel(label), line, 0);
        grid->addWidget(field, line++, 1);
    };
    add(tr(tool.title), m_names);
    for (const Field& field : tool.fields) {
        m_fields.push_back(Named(MakeField(field), field.key));
        add(tr(field.label), m_fields.back());
    }
    auto* const buttons = new QHBoxLayout;
    buttons->setSpacing(adjustWidth(10));
    grid->addLayout(buttons, line++, 0, 1, 2);
    const auto button = [&](const char* verb, const QString& text, auto act) {
        auto* const made = Named(new QPushButton, (QByteArray(verb) + tool.name + "Btn").constData());
        made->setText(text);
        // In a dialog, Enter in a field could otherwise press one of these buttons.
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, act);
        buttons->addWidget(made);
        return made;
    };
    button("new", tr("New"), [this] { New(); });
    // With no record chosen there is no name to save under, so SaveAs asks for one. The cast to
    // void gives both branches the same type.
    button("save", tr("Save"), [this] { m_names->currentIndex() < 0 ? SaveAs() : void(Save(m_names->currentText())); });
    button("saveAs", tr("Save As..."), [this] { SaveAs(); });
    // Show disables the buttons in this list while no record is chosen.
    m_needRecord.push_back(button("del", tr("Delete"), [this] { Delete(); }));
    if (tool.standard) {
        m_needRecord.push_back(button("default", tr("Set As Default"), [this, &tool] {
            WriteStringSetting({}, tool.standard, m_names->currentText());
            xError::ShowError(tr("New pins get \"%1\" from now on.").arg(m_names->currentText()), tr(tool.title), false,
                              this);
        }));
    }
    buttons->addStretch();
    // The empty row below takes the spare height, so the fields stay together at the top.
    grid->setRowStretch(line, 1);

    List(ReadStringSetting("MainSettings", tool.last, {}));
    // From here on a change of the chosen index runs Show. List blocks that signal and calls Show
    // itself.
    connect(m_names, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &GuideToolEditor::Show);
}

// Defined here, where QSettings is a complete type, as unique_ptr needs that to delete it.
GuideToolEditor::~GuideToolEditor() = default;

void GuideToolEditor::List(const QString& selected) {
    {
        // Clearing and refilling would otherwise run Show for passing choices, and Show stores the
        // name as the last one used.
        const QSignalBlocker quiet(m_names);
        m_names->clear();
        m_names->addItems(m_records->childGroups());
        // findText gives -1 for an unknown name, which becomes 0, the first record; with no
        // records it stays -1. A name found at 3 gives 3.
        m_names->setCurrentIndex(std::max(m_names->findText(selected), m_names->count() > 0 ? 0 : -1));
    }
    Show();
}

void GuideToolEditor::Reload() {
    // Takes in what others have written to the file since. The chosen name stays chosen if it's
    // still there.
    m_records->sync();
    List(m_names->currentText());
}

void GuideToolEditor::Show() {
    const Tool& tool = Get(m_kind);
    const QString name = m_names->currentText();
    const auto value = [&](const char* key) {
        // With no record chosen the value is invalid, so numbers fall back to `usual`, texts are
        // empty and flags are off.
        return name.isEmpty() ? QVariant() : m_records->value(name + '/' + key);
    };
    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        const Field& field = tool.fields[i];
        const QVariant stored = value(field.key);
        // In older records a `cut_sizeGuide` of -1.5 switches Double Cut on, and the field for the
        // size then shows 1.5. A flag in the table therefore has to have `marks`.
        if (auto* const flag = dynamic_cast<TSwitcher*>(m_fields[i]))
            flag->setChecked(IsOn(stored) || value(field.marks).toDouble() < 0);
        else if (auto* const text = qobject_cast<QLineEdit*>(m_fields[i]))
            text->setText(stored.toString());
        else {
            // A missing key isn't the same as a stored 0: without `bottomExtrusionRModel` the
            // field shows 2.2.
            const double number = stored.isValid() ? stored.toDouble() : field.usual;
            static_cast<QDoubleSpinBox*>(m_fields[i])->setValue(field.kind == Field::Angle ? number : std::abs(number));
        }
    }
    for (QPushButton* const button : m_needRecord) button->setEnabled(!name.isEmpty());
    // Left alone with no record chosen, so New doesn't wipe out the last one.
    if (!name.isEmpty()) WriteStringSetting("MainSettings", tool.last, name);
}

void GuideToolEditor::New() {
    // Setting -1 again sends no signal, so the fields have to be reset by this call; otherwise the
    // change of index does it.
    if (m_names->currentIndex() < 0) Show();
    m_names->setCurrentIndex(-1);
    m_fields.front()->setFocus();
}

// The checks come before the first setValue, so a refusal returns false and leaves the stored
// record as it was.
bool GuideToolEditor::Save(const QString& name) {
    const Tool& tool = Get(m_kind);
    // For number fields alone: findChild gives null when the key belongs to another widget. So
    // keys in `required` have to be those of number fields.
    const auto number = [&](const char* key) { return findChild<QDoubleSpinBox*>(key)->value(); };
    QString problem;
    // With more than one required field at 0, the message names the last of them.
    for (std::size_t i = 0; i < m_fields.size(); ++i)
        for (const char* const key : tool.required)
            if (m_fields[i]->objectName() == key && number(key) <= 0)
                problem = tr("%1 must be above 0.").arg(tr(tool.fields[i].label));
    // Equal diameters are refused too, as 5 in 5 leaves no wall. The two kinds of model have no
    // D(int) and skip this.
    const bool implant = m_kind == GuideTool::ImplantSleeve;
    if (problem.isEmpty() && (implant || m_kind == GuideTool::PinSleeve) &&
        number(implant ? "dIntSleeve" : "dIntSleevePin") >= number(implant ? "dExtSleeve" : "dExtSleevePin"))
        problem = tr("D(int) must be below D(ext).");
    if (!problem.isEmpty()) return xError::ShowError(problem, tr(tool.title), false, this), false;

    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        QVariant value;
        if (const auto* const flag = dynamic_cast<TSwitcher*>(m_fields[i]))
            value = flag->isChecked();
        else if (const auto* const text = qobject_cast<QLineEdit*>(m_fields[i]))
            value = text->text().trimmed();
        else
            value = static_cast<QDoubleSpinBox*>(m_fields[i])->value();
        // The name becomes a group in the file, which is how childGroups gives it to List as a
        // record.
        m_records->setValue(name + '/' + tool.fields[i].key, value);
    }
    Changed();
    List(name);
    return true;
}

void GuideToolEditor::SaveAs() {
    const Tool& tool = Get(m_kind);
    // QSettings takes a slash as a step into a subgroup, so "A/B" wouldn't be listed under its
    // name. It becomes "A-B", and with the ending "A-B_[CUSTOM]".
    QString name = GetInputText(this, tr(tool.title), tr(tool.question)).trimmed().replace('/', '-').replace('\\', '-');
    if (name.isEmpty()) return;
    if (!name.endsWith(Own)) name += Own;
    // Looked up after the ending is added, as that is the name it would be stored under.
    const bool taken = m_names->findText(name) >= 0;
    if (taken &&
        xError::ShowError(tr("There is \"%1\" already. Replace it?").arg(name), tr(tool.title), true, this, true) != 0)
        return;
    Save(name);
}

void GuideToolEditor::Delete() {
    const QString name = m_names->currentText();
    if (xError::ShowError(tr("Delete \"%1\"?").arg(name), tr(Get(m_kind).title), true, this, true) != 0) return;
    // Removes the group with its keys. For an empty name QSettings would remove all groups, so the
    // button has to stay disabled while no record is chosen.
    m_records->remove(name);
    Changed();
    // An empty name isn't found, so the first of the remaining records gets chosen.
    List({});
}

void GuideToolEditor::Changed() {
    // Writes the file now rather than at a later turn of the event loop, so that status covers
    // this write and the library reads after it.
    m_records->sync();
    if (m_records->status() != QSettings::NoError)
        xError::ShowError(tr("%1 can't be written.").arg(m_records->fileName()), tr(Get(m_kind).title), false, this);
    assetLibrary().readOwnTools();
}
