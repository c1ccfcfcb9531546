#pragma once

#include <QWidget>
#include <functional>
#include <map>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "foundation/Job.h"
#include "foundation/dispatch/dispatch.h"

class QToolButton;
class QVBoxLayout;
class xObject;
class TMainForm;
class xDocument;
class xMeshLabel;

/// Gathers the material of the CAD project: scans from files and surfaces of the plan, or a whole project.
class TProjectSetupWizard : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    TProjectSetupWizard(TMainForm& form, xDocument& document);
    /// A scan of any kind that the program reads.
    void Import(const QString& file);

    /// A button among the tools that opens a library, or an entry of the menu with all that are there to be looked at
    /// and extended.
    struct Library {
        const char *name, *text;
        void (*open)(TMainForm& form);
        bool isInMenu = false;
    };
    static void OfferLibrary(const Library& library);

    /// Back to the list from what one of its buttons opened. False when that is shown already.
    bool CloseTask();
    /// Asks whether the objects lie as the views call their sides. If not, the user turns them first.
    bool MayGoOn();

private:
    void AddLibraries(QVBoxLayout* column);
    /// True when he wants to match them next.
    bool ImportScans();
    void ImportFromPlan();
    void ImportPictures();
    void ImportSavedPictures();
    /// So many objects of the user's, or he is asked where to get them from.
    bool Need(std::size_t count, const QString& what);
    void ShowTask(QWidget* task);
    void EditObject();
    void MatchObjects();
    void OrientateScans();
    void PlaceObject();
    /// The scans follow the mouse. The button stays pressed until that ends.
    void MoveScans(QToolButton& button, std::unique_ptr<xObject> parameters);
    /// The press of such a button, which also ends what it began.
    void Toggle(QToolButton& button, void (TProjectSetupWizard::*start)());
    /// Of both jaws: one is moved, or both are cut.
    void CorrectOcclusion(bool cuts);
    void ShowAlone(const std::vector<int>& objects);
    void OpenProject();
    void EncryptFiles(int kind);
    void DecryptFiles();
    void TurnFiles(const QString& title, const std::function<QStringList(const QString&, Job&)>& turn);

    TMainForm& m_form;
    xDocument& m_document;
    QWidget *m_list, *m_task = nullptr;
    QToolButton *btnScanOrientering, *btnObjectPlacement;
    std::map<int, bool> m_shown;  ///< which objects were, before one was edited alone
};
