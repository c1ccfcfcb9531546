/*
 * Links the library windows to code that knows them only as callbacks. RegisterLibraries fills the
 * hooks of attachment placing, teeth replacement and bar construction, and hands the setup wizard
 * a table of buttons with what each one opens. The functions above it turn what such a window
 * returns into the form that attachment placing takes. Hooks that pick something answer with an
 * empty optional when the user cancels, and the one that edits several sections answers with a
 * bool.
 */
#include "VexelView/cad/libraries/Libraries.h"

#include <QApplication>
#include <QFileInfo>

#include "VexelCAD/gui/objects/TAdvanceMaterialOptionsWidget.h"
#include "VexelCAD/tools/bars/BarSections.h"
#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/AttachmentPlacing.h"
#include "VexelView/cad/crowns/TMillingLibraryWidget.h"
#include "VexelView/cad/libraries/ArticulatorCatalogue.h"
#include "VexelView/cad/libraries/AssetCatalogue.h"
#include "VexelView/cad/libraries/CrossSectionCatalogue.h"
#include "VexelView/cad/libraries/CustomObjects.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/libraries/PartCatalogue.h"
#include "VexelView/cad/libraries/TEditCrossSectionWidget.h"
#include "VexelView/cad/libraries/TSelectPrimitiveWidget.h"
#include "VexelView/cad/libraries/TeethCatalogue.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "VexelView/cad/workflows/TProjectSetupWizard.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

namespace {

// The sort is a template argument, so every instance is a plain function of the form alone and
// fits into the table of libraries beside the lambdas. What the user picks is dropped, because
// here the window is opened just for the library itself.
template <const parts::Sort& Sort>
void ShowParts(TMainForm& form) {
    ChoosePart(Sort, {}, {}, &form);
}

// Works in two steps: the window returns a description of the part, and its meshes are loaded
// afterwards. A failed load is reported under the title of the sort and then counts like a
// cancelled choice.
std::optional<AttachmentPlacing::Chosen> ChooseAttachment(QWidget* window) {
    const auto part = ChoosePart(parts::Attachments, {}, {}, window);
    if (!part) return {};
    const auto bodies = parts::Load(*part);
    if (!Succeeded(bodies, QObject::tr(parts::Attachments.title))) return {};
    AttachmentPlacing::Chosen chosen;
    // The type of a role decides where its mesh goes: 154 to the housing, 155 to the matrix,
    // everything else to the body. Bodies with the types 154, 155 and a third one thus fill all
    // three. If two bodies have the same target, the later one replaces the earlier.
    for (const parts::Body& body : *bodies)
        (body.role->type == TCADObjectType{154}   ? chosen.housing
         : body.role->type == TCADObjectType{155} ? chosen.matrix
                                                  : chosen.body) = body.mesh;
    // So the makers mark bodies that are to be cut out.
    for (const auto& file : part->files)
        chosen.subtract |=
            file.role == &parts::Attachments.roles.front() && QFileInfo(file.path).fileName().startsWith("S_P");
    return chosen;
}

std::optional<AttachmentPlacing::Chosen> ChoosePrimitive(QWidget* window) {
    TSelectPrimitiveWidget dialog(window);
    if (dialog.exec() != QDialog::Accepted) return {};
    // An accepted dialog may still come without a mesh, and that counts as nothing chosen.
    MeshPtr mesh(dialog.GetMesh());
    if (!mesh) return {};
    return AttachmentPlacing::Chosen{std::move(mesh), {}, {}};
}

}  // namespace

// The hooks capture nothing, so they stay valid after this function has returned. `sections` is
// just a short name for the shared object and isn't used inside them.
void RegisterLibraries() {
    using Wizard = TProjectSetupWizard;
    AttachmentPlacing::FromLibrary = ChooseAttachment;
    AttachmentPlacing::Primitive = ChoosePrimitive;
    OfferObjectEntries(CustomObjects::AddEntries);
    TTeethReplaceWidget::ManageLibraries = &ShowTeethLibraries;
    xVolumeBarConstructionWidget::EditSection =
        [](const xParametricCrossSection& section) -> std::optional<xParametricCrossSection> {
        // The hook is given no window, so the one that is active at the time of the call becomes
        // the parent. Qt returns null when none is active, and then the dialog has no parent.
        TEditCrossSectionWidget dialog(section, QApplication::activeWindow());
        if (dialog.exec() != QDialog::Accepted) return {};
        return dialog.GetSection();
    };
    using Chosen = std::optional<BarSections::Chosen>;
    BarSections& sections = BarSections::Get();
    // Edits several sections at once and starts with number `first`. The result is written to
    // `all` only after OK, and the return value tells the caller whether that happened.
    sections.edit = [](std::vector<xParametricCrossSection>& all, std::size_t first,
                       const BarSections::FindBeside& beside) {
        TEditCrossSectionWidget dialog(all, first, QApplication::activeWindow(), beside);
        const bool isApplied = dialog.exec() == QDialog::Accepted;
        if (isApplied) all = dialog.GetSections();
        return isApplied;
    };
    // The present section is ignored, since the file replaces it as a whole. Of the pair that was
    // read only the second half, the section, is passed on.
    sections.fromFile = [](const xParametricCrossSection&) -> Chosen {
        auto read = AskForCrossSection(QApplication::activeWindow());
        if (!read) return {};
        return BarSections::Chosen{std::move(read->second)};
    };
    // `forAll` is an output of the window. It begins as false, so it stays a choice for one
    // section unless the window sets it.
    sections.fromLibrary = [](const xParametricCrossSection&) -> Chosen {
        bool forAll = false;
        auto chosen = ChooseCrossSection(QApplication::activeWindow(), &forAll);
        if (!chosen) return {};
        return BarSections::Chosen{std::move(*chosen), forAll};
    };
    sections.save = [](const xParametricCrossSection& section) {
        TEditCrossSectionWidget::SaveToLibrary(section, QApplication::activeWindow());
    };
    // Each line has the name of the button, its text and what it opens. QT_TRANSLATE_NOOP merely
    // marks the text for the translators under the context of the wizard; it is still the English
    // one here and has to be translated where it is shown.
    const TProjectSetupWizard::Library libraries[]{
        {"btnTeethLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Teeth Library"),
         [](TMainForm& form) { ShowTeethLibraries({}, &form); }},
        {"btnMillingLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Pre-Set Library"),
         [](TMainForm& form) { TMillingLibraryWidget(&form).exec(); }},
        {"btnImplantLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Implant Library"),
         [](TMainForm& form) { ChooseImplant(nullptr, {}, &form); }},
        {"btnImplantAnalogLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Implant/Analog Library"),
         [](TMainForm& form) { ShowAssetLibraries(&form); }},
        {"btnBarCrossSectionLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Bar Cross-Section Library"),
         [](TMainForm& form) { ShowCrossSectionLibrary(&form); }},
        {"btnAttachmentLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Attachment Library"),
         ShowParts<parts::Attachments>},
        {"btnLocatorLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Locator Library"), ShowParts<parts::Locators>},
        {"btnConnectorLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Connector Library"),
         ShowParts<parts::Connectors>},
        {"btnOcclusorLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Occlusor Library"),
         ShowParts<parts::Occlusors>},
        {"btnArticulatorLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Articulator Library"),
         [](TMainForm& form) { ShowArticulators(&form); }},
        {"btnMovementMarkerLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Movement Marker Library"),
         [](TMainForm& form) { ShowMovementMarkers(&form); }},
        {"btnMaterialLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Material Library"),
         [](TMainForm& form) { TAdvanceMaterialOptionsWidget::Edit({}, &form); }},
    };
    // The table is const, so the flag is set on a copy. The two entries after the loop are offered
    // without it and keep the default of `isInMenu`.
    for (Wizard::Library library : libraries) {
        library.isInMenu = true;
        Wizard::OfferLibrary(library);
    }
    Wizard::OfferLibrary({"btnCustomObjects", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Load Object From Library"),
                          CustomObjects::Load});
    Wizard::OfferLibrary({"btnPrimitive", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Add Geometric Primitive"),
                          CustomObjects::AddPrimitive});
}
