/*
 * Builds a page with one switch for each entry of a table of modules. A switch starts from the
 * number stored under the entry's key in SharingSettings, and each flip writes the number back and
 * syncs the settings, so the page needs no step that applies its changes.
 */
#include "VexelOpen/browser/settings/SharingPage.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QVBoxLayout>

#include "VexelOpen/browser/settings/SettingsPage.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TSwitcher.h"

QWidget* MakeSharingPage() {
    struct Module {
        const char *name, *text, *key;
    };
    // The macro marks the texts for the translators' tools and leaves them in English; the lambda
    // below looks them up when the page is made.
    constexpr Module modules[] = {
        {"chkBoneSegmentation", QT_TRANSLATE_NOOP("configDialog", "Bone Segmentation"), "BoneSegmentation"},
        {"chkToothSegmentation", QT_TRANSLATE_NOOP("configDialog", "Tooth Segmentation"), "ToothSegmentation"},
        {"chkBoneGraft", QT_TRANSLATE_NOOP("configDialog", "Bone Graft"), "BoneGraft"},
        {"chkBoneGrid", QT_TRANSLATE_NOOP("configDialog", "Bone Grid"), "BoneGrid"},
        {"chkCrownSegmentation", QT_TRANSLATE_NOOP("configDialog", "Crown Segmentation"), "CrownSegmentation"},
        {"chkSandbox", QT_TRANSLATE_NOOP("configDialog", "Sandbox"), "Sandbox"},
        {"chkGuideDesign", QT_TRANSLATE_NOOP("configDialog", "Guide Design"), "GuideDesign"},
        {"chkModelDesign", QT_TRANSLATE_NOOP("configDialog", "Model Design"), "ModelDesign"},
        {"chkTIRGuide", QT_TRANSLATE_NOOP("configDialog", "Try-In/Rx GUIDE"), "TryInRxGuide"},
        {"chkPlugins", QT_TRANSLATE_NOOP("configDialog", "Plugins"), "Plugins"},
        {"chkCAD", QT_TRANSLATE_NOOP("configDialog", "CAD"), "CAD"}};
    const auto text = [](const char* source) { return QCoreApplication::translate("configDialog", source); };
    QVBoxLayout* const page = SettingsPage::Column(new QWidget);
    QGridLayout* const grid = SettingsPage::Group(page, text("Goes to the cloud with a project"));
    for (const Module& module : modules) {
        // A key that isn't stored reads as 1, so a module is shared until its switch is turned
        // off.
        TSwitcher* const shares = SettingsPage::Switch(module.name, text(module.text),
                                                       ReadIntegerSetting("SharingSettings", module.key, 1) != 0);
        // The key is copied as a pointer to a string literal, which outlives this function; the
        // table and the reference to its entry don't.
        QObject::connect(shares, &TSwitcher::toggled, shares, [key = module.key](bool on) {
            WriteIntegerSetting("SharingSettings", key, on);
            SyncSettings();
        });
        grid->addWidget(shares, grid->rowCount(), 0);
    }
    page->addStretch();
    // The page has no parent yet, so it is the caller's to place or delete.
    return page->parentWidget();
}
