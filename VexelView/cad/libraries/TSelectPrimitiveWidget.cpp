/*
 * Lets the user choose a geometric primitive by type and sizes, with a preview of its body, and
 * save it to a library or load one from there. The type in the combo box, the numbers in m_params
 * and m_section together are the state; Get puts them into a GeometricPrimitive, from which
 * preview, mesh and library entry are all made. The name of a parameter ties the parts together:
 * it is the key in the settings, in the primitive's parameters and in the list of what a type
 * uses. A catalogue class in this file presents the stored primitives to the general library
 * dialog.
 */
#include "VexelView/cad/libraries/TSelectPrimitiveWidget.h"

#include <QComboBox>
#include <QDir>
#include <QHBoxLayout>
#include <QToolButton>

#include "VexelCAD/catalogues/xGeometricPrimitivesDatabase.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/cad/libraries/TEditCrossSectionWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"

namespace {

using Type = TGeometricPrimitiveType;
const char* const settings = "GeometricPrimitives";
const xColor color(0.75f, 0.6f, 0.35f);

// Gives the order in the combo box. The texts are only marked for translation here, and are
// translated by tr at the time of use, under the same context.
constexpr std::pair<Type, const char*> names[] = {
    {Type::Sphere, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Sphere")},
    {Type::Box, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Box")},
    {Type::Cylinder, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Cylinder")},
    {Type::Ellipsoid, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Ellipsoid")},
    {Type::HalfEllipsoid, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Half Ellipsoid")},
    {Type::Cone, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Cone")},
    {Type::TruncatedCone, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Truncated Cone")},
    {Type::Tube, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Tube")},
    {Type::Torus, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Torus")},
    {Type::CustomCrossSection, QT_TRANSLATE_NOOP("TSelectPrimitiveWidget", "Custom Cross-Section")}};

// Empty for a type that the table doesn't have.
QString NameOf(Type type) {
    for (const auto& [one, name] : names)
        if (one == type) return TSelectPrimitiveWidget::tr(name);
    return {};
}

// Needs an xDocument instance, as it asks it for the path.
QString Folder() {
    return QDir(xDocument::GetInstance()->GetUserLibrariesPath()).filePath("primitives_library");
}

// Each entry is an index into m_library.GetEntries(), so Read has to succeed before the other
// methods are given one.
class PrimitivesCatalogue : public Catalogue {
public:
    Texts GetTexts() const override {
        return {.title = QObject::tr("Geometric Primitives Library"),
                .columns = {QObject::tr("Type"), QObject::tr("Object")},
                .empty = QObject::tr("Library is empty.") + '\n' + QObject::tr("Please add an object first."),
                .add = {}};
    }
    // A library that can't be loaded passes its failure on, as map runs only on success.
    Result<std::vector<QStringList>> Read(Job& job) override {
        return m_library.LoadDatabase(job).map([&] {
            std::vector<QStringList> entries;
            for (const auto& one : m_library.GetEntries()) {
                // A primitive that can't be read still gets a row, with an empty type. Leaving it
                // out would shift the rows after it against GetEntries(), and the wrong entry
                // would be opened, renamed or removed.
                const auto primitive = m_library.GetPrimitive(one);
                entries.push_back({primitive ? NameOf(primitive->type) : QString(), one.name});
            }
            return entries;
        });
    }
    // Fails either because the primitive can't be read or because its sizes give no mesh.
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        const auto primitive = Get(entry);
        if (!primitive) return tl::unexpected(primitive.error());
        if (auto mesh = primitive->MakeMesh()) return std::vector<Body>{{std::move(mesh), color}};
        return Fail(Failure::Kind::BadFile, QObject::tr("Its sizes don't make a body.").toStdString());
    }
    // Lists the sizes in the order of GetNames and skips those that the entry lacks; an unreadable
    // entry gives an empty text. A name A_B with 2.5 becomes "A B = 2.5 mm", while Sides with 6
    // becomes "Number of Sides = 6", being a count without a unit.
    QString GetDetails(std::size_t entry) const override {
        const auto primitive = Get(entry);
        QStringList lines;
        if (primitive)
            for (const QString& name : GeometricPrimitive::GetNames(primitive->type))
                if (const auto size = primitive->parameters.find(name); size != primitive->parameters.end())
                    lines << QString("%1 = %2%3")
                                 .arg(name == "Sides" ? "Number of Sides" : QString(name).replace('_', ' '))
                                 .arg(size->second)
                                 .arg(name == "Sides" ? "" : " mm");
        return lines.join('\n');
    }
    QImage GetThumbnail(std::size_t entry) override {
        const auto primitive = Get(entry);
        // Only a custom cross-section has an outline to draw; the others get a null image.
        if (!primitive || primitive->type != Type::CustomCrossSection) return {};
        return primitive->section.GetScreenshot(90, 90, QColor(0x11, 0x16, 0x20));
    }
    bool HasOwn() const override { return true; }
    Status Rename(std::size_t entry, const QString& name) override {
        return m_library.RenamePrimitive(m_library.GetEntries()[entry], name);
    }
    Status Remove(std::size_t entry) override { return m_library.Remove(m_library.GetEntries()[entry]); }
    Result<GeometricPrimitive> Get(std::size_t entry) const {
        return m_library.GetPrimitive(m_library.GetEntries()[entry]);
    }

private:
    xGeometricPrimitivesDatabase m_library{Folder()};
};

}  // namespace

TSelectPrimitiveWidget::TSelectPrimitiveWidget(QWidget* parent)
    : QDialog(parent), m_types(Named(new QComboBox, "primitiveSelection")), m_preview(new CataloguePreview(this)) {
    setObjectName("SelectPrimitiveWidget");
    setWindowTitle(tr("Select Object to Add"));
    for (const auto& [type, name] : names) m_types->addItem(tr(name), static_cast<int>(type));
    // What is stored is the value of the type, not its row, so the table can be reordered.
    // findData gives -1 for a value that it doesn't know, which max turns into row 0, the sphere.
    m_types->setCurrentIndex(std::max(m_types->findData(ReadIntegerSetting(settings, "Selected", 1)), 0));
    // Clamped, because a stored value may lie outside the range that the parameter has now. The
    // callback redraws the preview with each change.
    m_params.VisitAll([this](const char* name, auto& element, auto, auto) {
        element.Value = element.Clamped(static_cast<float>(ReadFloatSetting(settings, name, element.Default)));
        element.ChangedCallback = [this](float, float) { Show(); };
    });
    m_params.EditCrossSection.InvokeCallback = [this] {
        dispatch([this] {
            // The editor has its own copy, so a cancel leaves m_section as it was.
            TEditCrossSectionWidget editor(m_section, this);
            if (editor.exec() != Accepted) return;
            m_section = editor.GetSection();
            Show();
        });
    };
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    auto* const left = new QVBoxLayout;
    row->addLayout(left, 1);
    left->addWidget(m_types);
    left->addWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    left->addStretch();
    // Queued like the one below, so that the click has ended before a dialog opens.
    connect(page::Button(left, "btnSaveToLibrary", tr("Save To Library")), &QToolButton::clicked, this,
            &TSelectPrimitiveWidget::SaveToLibrary, Qt::QueuedConnection);
    connect(page::Button(left, "btnLoadFromLibrary", tr("Load From Library")), &QToolButton::clicked, this,
            &TSelectPrimitiveWidget::LoadFromLibrary, Qt::QueuedConnection);
    row->addWidget(m_preview, 2);
    column->addLayout(AnswerButtons(*this));
    // Connected only after the stored type was selected, so that Show doesn't run on a half-built
    // dialog; the call at the end does the first drawing.
    connect(m_types, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this] { Show(); });
    resize(900, 560);
    Show();
}

// The type and the sizes are kept however the dialog was closed, also after a cancel; m_section
// isn't. m_controls goes first because it shows m_params, which are destroyed before QDialog would
// delete its children.
TSelectPrimitiveWidget::~TSelectPrimitiveWidget() {
    delete m_controls;
    WriteIntegerSetting(settings, "Selected", m_types->currentData().toInt());
    m_params.VisitAll(
        [](const char* name, auto& element, auto, auto) { WriteFloatSetting(settings, name, element.Value); });
}

QString TSelectPrimitiveWidget::GetName() const {
    return m_types->currentText();
}

// Takes all the parameters and the section, whether or not the type uses them; GetNames tells
// which ones count.
GeometricPrimitive TSelectPrimitiveWidget::Get() {
    GeometricPrimitive primitive{static_cast<Type>(m_types->currentData().toInt()), {}, m_section};
    m_params.VisitAll([&](const char* name, auto& element, auto, auto) { primitive.parameters[name] = element.Value; });
    return primitive;
}

// Null when the sizes don't make a body.
xPolyDataPtr TSelectPrimitiveWidget::GetMesh() {
    return Get().MakeMesh();
}

// Shows just the parameters that the type uses. The hidden ones keep their values, so they are
// back when the user returns to a type that needs them.
void TSelectPrimitiveWidget::Show() {
    const QStringList used = GeometricPrimitive::GetNames(Get().type);
    m_params.VisitAll(
        [&](const char* name, auto&, auto, auto setVisible) { (m_params.*setVisible)(used.contains(name)); });
    m_params.SetEditCrossSectionVisible(Get().type == Type::CustomCrossSection);
    if (auto mesh = GetMesh())
        m_preview->Show({{std::move(mesh), color}});
    else
        m_preview->Show(tr("These sizes don't make a body."));
}

void TSelectPrimitiveWidget::SaveToLibrary() {
    xGeometricPrimitivesDatabase library(Folder());
    // If the library can't be loaded, the user is told and nothing is added.
    if (Succeeded(library.LoadDatabase(), tr("Error"), this))
        KeepNamed(m_types->currentText(), this, [&](const QString& name) { return library.AddPrimitive(name, Get()); });
}

void TSelectPrimitiveWidget::LoadFromLibrary() {
    // Has to outlive the dialog, which only refers to it, and is asked once more for the chosen
    // primitive afterwards.
    PrimitivesCatalogue library;
    // The list opens at the current type: the combo box and the first column both take their texts
    // from the names table, so they match in any language.
    const auto chosen = TCatalogueWidget(library, this).Choose({m_types->currentText()});
    if (!chosen) return;
    const auto primitive = library.Get(*chosen);
    if (!Succeeded(primitive, tr("Error"), this)) return;
    // Taken before the type is set, since a change of type runs Show, which already builds the
    // mesh from m_section.
    if (primitive->type == Type::CustomCrossSection) m_section = primitive->section;
    m_types->setCurrentIndex(m_types->findData(static_cast<int>(primitive->type)));
    // Sizes that the entry doesn't have stay as they are in the dialog.
    m_params.VisitAll([&](const char* name, auto&, auto set, auto) {
        const auto size = primitive->parameters.find(name);
        if (size != primitive->parameters.end()) (m_params.*set)(size->second, true);
    });
}
