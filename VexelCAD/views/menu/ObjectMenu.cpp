/*
 * Builds the context menu of document objects and keeps the registries through which other code
 * adds tools, entries and material options. ShowObjectMenu makes a Menu, which stores the ids of
 * the objects and fills itself from the first object, the mode and the place where it was opened.
 * When an entry is triggered, the ids are turned back into objects, and the action works on those
 * still present. Most actions hand undo records to objectcommands::Change. RegisterObjectMenu
 * connects the menu and the shortcuts to the views.
 */
#include "VexelCAD/views/menu/ObjectMenu.h"

#include <QMenu>
#include <QWidgetAction>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/menu/AnalyzeThickness.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/menu/ObjectShortcuts.h"
#include "VexelCAD/views/menu/OfferedEntries.h"
#include "VexelCAD/views/menu/RotateTo.h"
#include "VexelCAD/views/menu/TSaveAsWidget.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xError.h"

using namespace objectcommands;
using Number = xVisualObjectNumberUndo;
using Property = Number::Property;

namespace {

/// Who may be removed, copied and renamed: bits of an object's editing flags. -1: nobody said.
enum : short { MayRemove = 1, MayDuplicate = 2, MayRename = 4 };

bool IsOneOf(TMode mode, std::initializer_list<TMode> modes) {
    return std::find(modes.begin(), modes.end(), mode) != modes.end();
}

// A static inside the function is built on first use, so tools can be registered from anywhere,
// even while other statics are being set up.
std::vector<ObjectTool>& Tools() {
    static std::vector<ObjectTool> tools;
    return tools;
}

// Built on first use, like the list of tools.
std::vector<AddObjectEntries>& Entries() {
    static std::vector<AddObjectEntries> entries;
    return entries;
}

// Null until OfferMaterialOptions sets it, and as long as it is null the entry for advanced
// options is left out.
EditMaterials editMaterials = nullptr;

// Lives on the heap and deletes itself on closing. It keeps ids instead of pointers, because an
// object may leave the document while the menu is open. What is offered follows from the first
// object; what is done usually applies to all of them.
class Menu : public QMenu {
public:
    Menu(const Objects& objects, ObjectMenuPlace where, QWidget* parent) : QMenu(parent), m_where(where) {
        setObjectName("objectMenu");
        setAttribute(Qt::WA_DeleteOnClose);
        // The ids must be there before Fill runs, because AddPercents already calls Targets to
        // read the value for its slider.
        for (const xVisualObject* const object : objects) m_ids.push_back(object->GetId());
        Fill(*objects.front(), xDocument::GetInstance()->GetMode());
    }

private:
    /// Those that are still there.
    Objects Targets() const {
        // Keeps the order of the ids. When the first object is gone, the next one takes its role
        // as the one whose state decides.
        Objects objects;
        for (const int id : m_ids)
            if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id))
                objects.push_back(object);
        return objects;
    }
    template <class Act>
    void Add(QMenu* menu, const QString& text, Act act) {
        // `act` runs only with at least one object, which is why actions may use front() without a
        // test. The list is made at the click, not when the entry is added.
        connect(menu->addAction(text), &QAction::triggered, this, [this, act] {
            if (const Objects objects = Targets(); !objects.empty()) act(objects);
        });
    }
    /// `value` gets the first object and tells what all of them are given.
    template <class Value>
    void Toggle(const QString& text, Property property, Value value) {
        Add(this, text, [=](const Objects& objects) {
            // Decided once and given to all, so a mixed selection ends up alike: with opacities of
            // 1 and 0.3, the first asks for 0.5 and both get it.
            const double wanted = value(*objects.front());
            Change(objects, text, [&](xVisualObject& o) { return std::make_unique<Number>(&o, property, wanted); });
        });
    }
    void AddPercents(const QString& text, Property property);
    void AddRepresentations(QMenu* menu);
    void AddMaterials(QMenu* menu);
    void AddExports();
    void AddTools(const xVisualObject& object);
    void Fill(const xVisualObject& object, TMode mode);

    std::vector<int> m_ids;
    ObjectMenuPlace m_where;
};

/// Transparency is what an object lacks in opacity. The slider shows at once what it does, and is one step when the
/// menu closes.
void Menu::AddPercents(const QString& text, Property property) {
    // The same slider serves opacity and diffuse. Only opacity is turned round, both on reading
    // and on writing.
    const bool opacity = property == Property::Opacity;
    const auto read = [=](const xVisualObject& o) { return opacity ? o.GetOpacity() : o.GetDiffuse(); };
    const auto set = [=](xVisualObject& o, double value, bool refresh) {
        opacity ? o.SetOpacity(value, refresh) : o.SetDiffuse(value, refresh);
    };
    QMenu* const menu = addMenu(text);
    auto* const slider = new TDoubleSpinboxSlider;
    slider->hideLabel();
    slider->setRange(0, 100);
    slider->setSingleStep(1);
    slider->setDecimals(0);
    slider->setUnit("%");
    const double now = read(*Targets().front());
    // An opacity of 0.7 shows as 30; rounding removes the remainder of the subtraction. The value
    // is set before the signal is connected, so opening the menu previews nothing.
    slider->setValue(std::round(100 * (opacity ? 1 - now : now)));
    auto* const row = new QWidgetAction(menu);
    // The action takes ownership of the slider and goes with the submenu.
    row->setDefaultWidget(slider);
    menu->addAction(row);

    // Shared by the two handlers, which outlive this function. It holds the value of each object
    // from before its first preview.
    const auto before = std::make_shared<std::map<int, double>>();
    connect(slider, &TDoubleSpinboxSlider::valueChanged, this, [=, this](double percent) {
        for (xVisualObject* const object : Targets()) {
            // try_emplace keeps the first value and ignores later ones, and it must run before the
            // object is changed. Otherwise each move of the slider would make the last preview the
            // value to go back to.
            before->try_emplace(object->GetId(), read(*object));
            set(*object, opacity ? 1 - percent / 100 : percent / 100, true);
        }
    });
    // Reads what the slider left, puts the old values back without a refresh, and only then makes
    // the records. For a move from opacity 1 to 0.7, `chosen` holds 0.7, the object returns to 1,
    // and the record is made from there.
    connect(menu, &QMenu::aboutToHide, this, [=, this] {
        std::map<int, double> chosen;
        for (const auto& [id, value] : *before)
            if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id)) {
                // Taken from the object and not from the slider, so it is compared below with a
                // value read in the same way.
                chosen[id] = read(*object);
                set(*object, value, false);
            }
        // The submenu can be hidden several times while the main menu stays open. Without this, a
        // later hiding would bring back values that are out of date.
        before->clear();
        if (chosen.empty()) return;
        Change(Targets(), text, [&](xVisualObject& object) -> std::unique_ptr<xUndoData> {
            const auto found = chosen.find(object.GetId());
            // An object without a preview, or one whose slider came back to its start, gets no
            // record. If that is true of all, no step appears.
            if (found == chosen.end() || found->second == read(object)) return nullptr;
            return std::make_unique<Number>(&object, property, found->second);
        });
    });
    for (const int percent : {0, 20, 50, 80, 100})
        Add(menu, QString("%1%").arg(percent), [=](const Objects& objects) {
            // For 20 percent, transparency gives an opacity of 0.8, while brightness gives a
            // diffuse value of 0.2.
            const double value = (opacity ? 100 - percent : percent) / 100.;
            Change(objects, text, [&](xVisualObject& o) { return std::make_unique<Number>(&o, property, value); });
        });
}

// Fill passes either a submenu or this menu itself, where the entries then stand directly.
void Menu::AddRepresentations(QMenu* menu) {
    for (const auto& [text, value] : {std::pair(tr("Shading"), TRepresentation::Shading),
                                      {tr("Flat"), TRepresentation::Flat},
                                      {tr("Wireframe"), TRepresentation::Wireframe},
                                      {tr("Outline"), TRepresentation::Outline},
                                      {tr("Outline With Surface"), TRepresentation::OutlineWithSurface}})
        Add(menu, text, [value = static_cast<double>(value)](const Objects& objects) {
            // The choice travels as a double, because one kind of record serves all the numeric
            // properties.
            Change(objects, tr("Representation"),
                   [&](xVisualObject& o) { return std::make_unique<Number>(&o, Property::Representation, value); });
        });
}

void Menu::AddMaterials(QMenu* menu) {
    using M = TCurvatureRendering;
    // Only meshes can take a material. Other objects in the selection, and meshes that have it
    // already, give no record and stay as they are.
    const auto add = [this](QMenu* into, const QString& text, M material) {
        Add(into, text, [material](const Objects& objects) {
            Change(objects, tr("Material"), [&](xVisualObject& object) -> std::unique_ptr<xUndoData> {
                auto* const label = dynamic_cast<xMeshLabel*>(&object);
                if (!label || label->GetCurvatureRendering() == material) return nullptr;
                return std::make_unique<xMeshLabelCurvatureRenderingUndo>(label, material);
            });
        });
    };
    QMenu* const tooth = menu->addMenu(tr("Tooth"));
    add(tooth, tr("Generic"), M::Tooth);
    for (const auto& [text, shade] :
         {std::pair("A1", M::ToothA1), {"A2", M::ToothA2}, {"A3", M::ToothA3}, {"B1", M::ToothB1}, {"B2", M::ToothB2}})
        add(tooth, text, shade);
    add(menu, tr("Model"), M::Model);
    add(menu, tr("Model Antagonist"), M::ModelAntagonist);
    QMenu* const gums = menu->addMenu(tr("Gingiva"));
    for (const auto& [text, shade] : {std::pair(tr("Generic"), M::Gingiva),
                                      {tr("Light"), M::GingivaLight},
                                      {tr("Medium"), M::GingivaMedium},
                                      {tr("Dark"), M::GingivaDark}})
        add(gums, text, shade);
    for (const auto& [text, material] : {std::pair(tr("Denture"), M::Denture),
                                         {tr("Bite Splint"), M::BiteSplint},
                                         {tr("Blockout"), M::Blockout},
                                         {tr("Bar"), M::Bar},
                                         {tr("Titanium"), M::Titanium},
                                         {tr("Color Scan"), M::ColorScan},
                                         {tr("None"), M::None}})
        add(menu, text, material);
    if (!editMaterials) return;
    menu->addSeparator();
    // The function is read when the entry is triggered, not when the menu is built.
    Add(menu, tr("Advanced Options"), [this](const Objects& objects) { editMaterials(objects, parentWidget()); });
}

void Menu::AddExports() {
    using ExportObjects::Format;
    QMenu* const formats = addMenu(tr("Export"));
    for (const auto& [text, format] : {std::pair(tr("Export To STL"), Format::Stl),
                                       {tr("Export To OBJ"), Format::Obj},
                                       {tr("Export To PLY"), Format::Ply},
                                       {tr("Export To X3D"), Format::X3d},
                                       {tr("Export To OFF"), Format::Off}})
        Add(formats, text, [this, format = format](Objects objects) {
            // Fill tested only the first object, so others in the selection may still be ones that
            // can't be exported. The list is a copy, and filtering it affects this action alone.
            std::erase_if(objects, [](const xVisualObject* object) { return !ExportObjects::IsPossible(*object); });
            ExportObjects::Run(objects, format, parentWidget());
        });
    // The milling program is offered from the tree only.
    if (m_where != ObjectMenuPlace::Tree) return;
    QMenu* const milling = addMenu(tr("Export and Open MillBOX"));
    for (const auto& [text, existing] : {std::pair(tr("New Blank"), false), {tr("Existing Blank"), true}})
        Add(milling, text, [this, existing = existing](Objects objects) {
            std::erase_if(objects, [](const xVisualObject* object) { return !ExportObjects::IsPossible(*object); });
            ExportObjects::ToMillbox(objects, existing, parentWidget());
        });
}

void Menu::AddTools(const xVisualObject& object) {
    // An object that belongs to a reconstruction still gets its tools, but those that change it
    // are greyed out.
    const xReconstructionBase* const owner = GetReconstructionOf(object);
    QMenu* const tools = addMenu(tr("Tools"));
    for (const auto& [kind, title, suits, changes] : Tools()) {
        // The test sees the first object alone, though the tool is started with all of them.
        if (!suits(object)) continue;
        Add(tools, title, [kind = kind](const Objects& objects) { StartObjectTool(kind, objects); });
        // Add returns nothing, so the entry it has just made is fetched as the last one.
        tools->actions().last()->setEnabled(!owner || !changes);
    }
    // When no tool suits, the empty submenu is hidden. This comes before the separator and the
    // hint, which are added only when there are tools.
    tools->menuAction()->setVisible(!tools->isEmpty());
    if (owner && !tools->isEmpty()) {
        tools->addSeparator();
        // Never enabled: it is there to tell the user why tools above it may be grey.
        tools->addAction(tr("Only the steps of %1 move or change it.").arg(owner->GetName()))->setEnabled(false);
    }
    // These go into the main menu, beside the submenu of tools.
    AddOfferedEntries(*this, object);
    addSeparator();
}

void Menu::Fill(const xVisualObject& object, TMode mode) {
    const auto* const label = dynamic_cast<const xMeshLabel*>(&object);
    const bool inTree = m_where == ObjectMenuPlace::Tree;
    const bool exportable = ExportObjects::IsPossible(object), isPicture = IsPicture(object.GetType());
    // In these modes the view gets a short menu: tools, representations and, where possible,
    // exports. The tree goes on to the full one.
    if (!inTree &&
        IsOneOf(mode, {TMode::CAD_EDIT_STL, TMode::CAD_MODEL, TMode::CAD_EDIT_STL_ONLY, TMode::CAD_STL_MATCHING})) {
        AddTools(object);
        AddRepresentations(this);
        addSeparator();
        if (exportable) AddExports();
        return;
    }
    // Full opacity becomes half, and any other value becomes full: 0.3 goes to 1 and not back to
    // what it was before.
    Toggle(tr("Toggle Transparency"), Property::Opacity,
           [](const xVisualObject& o) { return o.GetOpacity() == 1 ? 0.5 : 1; });
    Add(this, tr("Toggle Visibility"), [](const Objects& objects) {
        // As with Toggle, the first object decides, so the selection becomes visible or hidden as
        // a whole.
        const bool show = !objects.front()->GetVisibility();
        Change(objects, tr("Toggle Visibility"),
               [&](xVisualObject& o) { return std::make_unique<xVisualObjectVisibleUndo>(&o, show, nullptr); });
    });
    Toggle(tr("Toggle Glossy"), Property::Glossy, [](const xVisualObject& o) { return o.GetGlossy() ? 0 : 1; });
    if (label && label->HasTextureOrColors())
        Add(this, tr("Toggle Texture"), [](const Objects& objects) {
            // Here each mesh flips its own state, unlike the toggles above: of two meshes, one
            // with and one without texture, each takes the state of the other.
            Change(objects, tr("Toggle Texture"), [](xVisualObject& o) -> std::unique_ptr<xUndoData> {
                auto* const mesh = dynamic_cast<xMeshLabel*>(&o);
                if (!mesh) return nullptr;
                return std::make_unique<xMeshLabelEnableTextureColorUndo>(mesh, !mesh->GetEnableTextureColor());
            });
        });
    addSeparator();
    AddTools(object);
    AddPercents(tr("Transparency"), Property::Opacity);
    AddPercents(tr("Brightness"), Property::Diffuse);
    AddRepresentations(addMenu(tr("Representation")));
    if (label && !isPicture &&
        IsOneOf(mode,
                {TMode::CAD_RECONSTRUCTION, TMode::CAD_IP_SMILE_DESIGN, TMode::CAD_SANDBOX, TMode::CAD_PLUGINS,
                 TMode::CAD_IP_TESSALY_DECODING, TMode::CAD_IP_TESSALY_DECODING_2, TMode::CAD_IP_TRY_IN_RX_GUIDE_ONLY}))
        AddMaterials(addMenu(tr("Material")));
    addSeparator();
    Add(this, tr("Change Color"), [this](const Objects& objects) { ChooseColor(objects, false, parentWidget()); });
    // Outline colours are offered only while the representation draws outlines, judged at the time
    // the menu is built.
    if (HasOutline(object.GetRepresentation())) {
        Add(this, object.IsOutlineColorSet() ? tr("Change Outline Color") : tr("Set Outline Color"),
            [this](const Objects& objects) { ChooseColor(objects, true, parentWidget()); });
        if (object.IsOutlineColorSet())
            Add(this, tr("Reset Outline Color"), [](const Objects& objects) {
                // An empty colour makes a record that removes the object's own outline colour.
                Change(objects, tr("Outline Color"), [](xVisualObject& o) {
                    return std::make_unique<xVisualObjectOutlineColorUndo>(&o, std::nullopt);
                });
            });
    }
    if (!inTree && !isPicture) {
        addSeparator();
        // Thickness and volume concern one object, so only the first of a selection is used.
        Add(this, tr("Analyze Thickness"),
            [this](const Objects& objects) { ShowAnalyzeThickness(*objects.front(), parentWidget()); });
        Add(this, tr("Calculate Volume"), [](const Objects& objects) { ShowVolume(*objects.front()); });
    }
    const short flags = object.GetObjectEditingFlags();
    // As a bit pattern -1 has each bit set, so without the first test an object for which nobody
    // set flags would be granted everything.
    const auto may = [&](short bit) { return flags != -1 && (flags & bit); };
    addSeparator();
    // In the tree, an object without flags is asked itself whether it can be renamed.
    if (may(MayRename) || (inTree && flags == -1 && object.CanBeRenamed()))
        Add(this, tr("Rename"), [this](const Objects& objects) { Rename(*objects.front(), parentWidget()); });
    // From the tree all removable objects of the selection go at once, without a question. The
    // view asks first and deletes just the first object.
    if (inTree && CanRemove(object))
        Add(this, tr("Remove"), &Remove);
    else if (!inTree && may(MayRemove))
        Add(this, tr("Remove"), [](const Objects& objects) {
            // An answer of 0 means that the user agreed.
            if (xError::ShowError(tr("Do you want to delete the selected object?"), tr("Delete"), true, nullptr,
                                  true) == 0)
                xDocument::GetInstance()->DeleteVisualObject(objects.front(), true);
        });
    if (may(MayDuplicate)) Add(this, tr("Duplicate"), [](const Objects& objects) { Duplicate(*objects.front()); });
    // Some modes leave the exports out even for objects that could be written. Saving, further
    // down, has a rule of its own and stays available in most of them.
    if (exportable && !IsOneOf(mode, {TMode::CAD_IP_TEETH_SETUP, TMode::CAD_PLUGINS, TMode::CAD_BONE_GRAFT,
                                      TMode::CAD_BONE_GRID, TMode::CAD_SURGICAL_GUIDE, TMode::CAD_EDIT_STL})) {
        addSeparator();
        AddExports();
    }
    if (exportable && mode != TMode::CAD_IP_TRY_IN_RX_GUIDE_ONLY) {
        addSeparator();
        Add(this, tr("Save As"), [this](const Objects& objects) { SaveAs(objects, parentWidget()); });
    }
    // Turning to a reference plane is offered in the tree alone, once for each side of the plane.
    if (inTree && object.GetType() == ReferencePlane) {
        addSeparator();
        Add(this, tr("Rotate To"), [](const Objects& objects) { RotateTo(*objects.front(), false); });
        Add(this, tr("Rotate To (Flipped)"), [](const Objects& objects) { RotateTo(*objects.front(), true); });
    }
}

}  // namespace

void OfferObjectTool(ObjectTool tool) {
    // The kind is the key. A tool offered again replaces the earlier one and keeps its place in
    // the menu; a new kind goes to the end.
    const auto known = std::find_if(Tools().begin(), Tools().end(), [&](const auto& t) { return t.kind == tool.kind; });
    known == Tools().end() ? Tools().push_back(std::move(tool)) : void(*known = std::move(tool));
}

void StartObjectTool(TTool kind, const Objects& objects) {
    // The first object decides under which property its id is passed: "MeshLabel" for a mesh,
    // "VolumeLabel" for anything else. The list must not be empty.
    const bool isMesh = dynamic_cast<const xMeshLabel*>(objects.front());
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty(isMesh ? "MeshLabel" : "VolumeLabel", objects.front()->GetId());
    QVariantList all;
    // The tool gets the ids of all objects here, the first one included.
    for (const xVisualObject* const one : objects) all << one->GetId();
    parameters->SetProperty("Objects", all);
    xDocument::GetInputMode()->SetTool(kind, std::move(parameters), TToolLayer::Top, true, nullptr, true);
}

void OfferObjectEntries(AddObjectEntries add) {
    // Compared by function, so offering the same one twice doesn't double its entries.
    if (std::find(Entries().begin(), Entries().end(), add) == Entries().end()) Entries().push_back(add);
}

void AddOfferedEntries(QMenu& menu, const xVisualObject& object) {
    // Called in the order of registration, each time a menu is built.
    for (const AddObjectEntries add : Entries()) add(menu, object);
}

void OfferMaterialOptions(EditMaterials edit) {
    // The last call wins, and null takes the entry away again for menus built later.
    editMaterials = edit;
}

void ShowObjectMenu(const Objects& objects, ObjectMenuPlace where, QPoint place, QWidget* parent) {
    // The constructor uses front(), so an empty list must stop here. popup returns at once, and
    // the menu then lives until it closes.
    if (!objects.empty()) (new Menu(objects, where, parent))->popup(place);
}

bool HasObjectMenu() {
    using M = TMode;
    // These are the modes in which a click in a view brings up the menu. ShowObjectMenu itself
    // doesn't ask, so other callers decide on their own.
    return IsOneOf(xDocument::GetInstance()->GetMode(),
                   {M::CAD_RECONSTRUCTION, M::CAD_SANDBOX, M::CAD_IP_SMILE_DESIGN, M::CAD_IP_TEETH_SETUP,
                    M::CAD_PLUGINS, M::CAD_BONE_GRAFT, M::CAD_BONE_GRID, M::CAD_IP_TRY_IN_RX_GUIDE_ONLY,
                    M::CAD_EDIT_STL, M::CAD_MODEL, M::CAD_EDIT_STL_ONLY, M::CAD_STL_MATCHING});
}

void RegisterObjectMenu() {
    objectshortcuts::WatchKeys();
    ViewInput::MiddleClick = objectshortcuts::Run;
    ViewInput::ObjectMenu = [](xVisualObject& object, QPoint place, QWidget* view) {
        // The mode is tested at each click and not at registration, so this can run before a mode
        // is chosen. A click in a view concerns one object, and the view becomes the parent of the
        // menu and its dialogs.
        if (HasObjectMenu()) ShowObjectMenu({&object}, ObjectMenuPlace::View, place, view);
    };
}
