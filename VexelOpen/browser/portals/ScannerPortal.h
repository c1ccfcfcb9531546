#pragma once

#include <QImage>
#include <QStringList>
#include <QUrl>
#include <memory>

#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ssc {
class Client;
}

/// A scanner maker's place in the network where the user's cases lie. Calls wait for the server, so they belong on
/// workers, one at a time.
class ScannerPortal {
public:
    virtual ~ScannerPortal() = default;

    virtual QString name() const = 0;
    /// Titles of what `Case::texts` holds.
    virtual QStringList columns() const = 0;

    struct Login {
        bool isOpen = false;
        QUrl page;  ///< where the user can sign in, in his web browser
    };
    virtual Result<Login> CheckLogin(Job& job) = 0;
    virtual Status Leave(Job& job) = 0;

    /// The clinics and laboratories that the user works for; empty where the portal doesn't tell them apart.
    virtual Result<QStringList> FindAccounts(Job&) { return QStringList(); }

    struct Case {
        QStringList texts;
        QString details;
    };
    /// The latest first. From then on the other calls name cases by their place in this list.
    virtual Result<QList<Case>> FindCases(int account, Job& job) = 0;
    /// Null when there is none.
    virtual Result<QImage> GetPicture(int, Job&) { return QImage(); }
    /// All files of the case, in the folders from which a study takes them.
    virtual Status Fetch(int number, const QString& folder, Job& job) = 0;
};

// Both are signed in to by way of the cloud server, so the client must outlive them.
std::unique_ptr<ScannerPortal> MakeIteroPortal(ssc::Client& client);
std::unique_ptr<ScannerPortal> MakeThreeShapePortal(ssc::Client& client);
