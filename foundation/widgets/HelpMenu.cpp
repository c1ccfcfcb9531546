/*
 * Adds one menu action for each help service that is configured, and leaves the menu untouched
 * when no link can be requested.
 */
#include "foundation/widgets/HelpMenu.h"

#include <QCoreApplication>
#include <QMenu>

#include "foundation/cloud/HelpSupportUtil.h"

void AddHelpPages(QMenu& menu, ssc::Client* client, QWidget* parent) {
    if (!HelpSupportUtil::services().requestLink) return;
    const auto tr = [](const char* text) { return QCoreApplication::translate("HelpMenu", text); };
    // The actions keep copies of the plain pointers, so the client, and the parent where used,
    // must live as long as they can be triggered.
    menu.addAction(tr("Video tutorial"), [=] { HelpSupportUtil::openVideoTutorial(client); });
    if (HelpSupportUtil::isElearningConfigured(client))
        menu.addAction(tr("E-learning"), [=] { HelpSupportUtil::openElearning(client, parent); });
    if (HelpSupportUtil::isTicketConfigured())
        menu.addAction(tr("Open ticket"), [=] { HelpSupportUtil::openTicket(client); });
    if (HelpSupportUtil::isRemoteSupportConfigured())
        menu.addAction(tr("Remote Support"), [=] { HelpSupportUtil::openRemoteSupport(client); });
}
