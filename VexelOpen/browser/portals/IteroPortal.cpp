/*
 * Lists and downloads a user's iTero orders through the cloud client, as a ScannerPortal made by
 * MakeIteroPortal. The calls build on one another: CheckLogin keeps the token that FindAccounts
 * and FindCases need, FindAccounts keeps the accounts that FindCases picks from, and FindCases
 * keeps the place and the orders that GetPicture and Fetch go by. Pictures and scans arrive as zip
 * archives, which land in a temporary folder and are unpacked from there. Failures go back to the
 * caller as results.
 */
#include <QCoreApplication>
#include <QLocale>
#include <QTemporaryDir>
#include <thread>

#include "VexelOpen/browser/portals/ScannerPortal.h"
#include "cloud/Client.h"
#include "cloud/portals.h"
#include "foundation/archive/ArchiveUtil.h"

using namespace ssc;

namespace {

// The context name is part of the key to the translations; with another one Qt finds none and
// returns the text as it stands.
QString Text(const char* text) {
    return QCoreApplication::translate("TIteroLogin", text);
}

/// The portal packs some scans only when they are asked for.
constexpr int waits[] = {30, 60};

// Sleeps in steps of a tenth of a second so that a cancelled job ends soon: 30 seconds make 300
// steps, with a look at the job before each.
Status Wait(int seconds, Job& job) {
    for (int i = 0; i < seconds * 10; ++i) {
        if (job.IsCancelled()) return Cancelled();
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return {};
}

bool Unpack(const QString& archive, const QString& folder) {
    return ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), folder.toStdString(), {});
}

// Trimming drops the space that is left over when the first or the last name is empty.
QString PatientOf(const itero::Order& order) {
    return order.patientName.isEmpty() ? (order.firstName + ' ' + order.lastName).trimmed() : order.patientName;
}

class IteroPortal : public ScannerPortal {
public:
    explicit IteroPortal(Client& client) : m_client(client) {}

    QString name() const override { return "iTero"; }
    QStringList columns() const override;
    Result<Login> CheckLogin(Job& job) override;
    Status Leave(Job& job) override;
    Result<QStringList> FindAccounts(Job& job) override;
    Result<QList<Case>> FindCases(int account, Job& job) override;
    Result<QImage> GetPicture(int number, Job& job) override;
    Status Fetch(int number, const QString& folder, Job& job) override;

private:
    Client& m_client;
    itero::Token m_token;
    QList<itero::Account> m_accounts;
    // Id of the account chosen last, under which imported orders are saved and found again.
    qint64 m_account = 0;
    itero::Place m_place;
    // Sorted like the cases that FindCases returned, so that a case's number is its index here.
    QList<itero::Order> m_orders;
};

}  // namespace

std::unique_ptr<ScannerPortal> MakeIteroPortal(Client& client) {
    return std::make_unique<IteroPortal>(client);
}

QStringList IteroPortal::columns() const {
    return {Text("Patient"), Text("Chart number"), Text("Order"), Text("Date")};
}

Result<ScannerPortal::Login> IteroPortal::CheckLogin(Job& job) {
    auto token = m_client.Run(itero::GetToken(), job);
    if (!token) return tl::unexpected(token.error());
    m_token = std::move(*token);
    return Login{m_token.isLoggedIn, QUrl(m_token.loginUrl)};
}

Status IteroPortal::Leave(Job& job) {
    return m_client.Run(itero::DeleteToken(), job);
}

Result<QStringList> IteroPortal::FindAccounts(Job& job) {
    auto accounts = m_client.Run(itero::Accounts(m_token), job);
    if (!accounts) return tl::unexpected(accounts.error());
    m_accounts = std::move(*accounts);
    QStringList names;
    for (const itero::Account& account : m_accounts) names << account.name;
    return names;
}

Result<QList<ScannerPortal::Case>> IteroPortal::FindCases(int account, Job& job) {
    // The dialog passes -1 when it has no account to choose; that gives an empty list, not a
    // failure.
    if (account < 0 || account >= m_accounts.size()) return QList<Case>();
    m_account = m_accounts[account].id;
    // The sign-in token is only good for pairing here: the calls for orders and files use the
    // token that pairing returns for this account.
    const auto token = m_client.Run(itero::PairAccount(m_token, m_account), job);
    if (!token) return tl::unexpected(token.error());
    m_place = {m_token.apiBaseUrl, *token};
    const auto isLaboratory = m_client.Run(itero::IsLaboratory(m_place), job);
    if (!isLaboratory) return tl::unexpected(isLaboratory.error());

    constexpr qint64 pageSize = 1024;
    QList<itero::Order> orders;
    // The next offset comes from what the server says it sent, not from what was asked: after a
    // page at offset 0 with size 1024 it is 1024. A page that wouldn't move the offset forward
    // ends the loop, which could otherwise go on forever.
    for (qint64 offset = 0;;) {
        const auto page = m_client.Run(
            *isLaboratory ? itero::LabOrders(m_place) : itero::PracticeOrders(m_place, offset, pageSize), job);
        if (!page) return tl::unexpected(page.error());
        orders += page->results;
        // A laboratory's orders come all at once.
        if (*isLaboratory || !page->hasMore || page->offset + page->pageSize <= offset) break;
        offset = page->offset + page->pageSize;
    }
    // Those that were imported before may have left the portal's list.
    if (const auto saved = m_client.Run(itero::SavedOrders(m_account), job))
        for (const itero::Order& order : *saved)
            if (std::none_of(orders.begin(), orders.end(), [&](const auto& one) { return one.id == order.id; }))
                orders << order;
    // The dates are compared as text, which puts the latest first as long as they share one ISO
    // form. Sorting must come after the saved orders are added and before m_orders is set, or the
    // case numbers would point to other orders.
    std::sort(orders.begin(), orders.end(),
              [](const auto& a, const auto& b) { return a.scanningDate > b.scanningDate; });
    m_orders = orders;
    QList<Case> cases;
    for (const itero::Order& order : orders) {
        const QDateTime date = QDateTime::fromString(order.scanningDate, Qt::ISODate);
        const QString day = QLocale::system().toString(date, QLocale::ShortFormat);
        cases << Case{{PatientOf(order), order.chartNumber, QString::number(order.id), day},
                      PatientOf(order) + "\nDoctor: " + order.doctorName + "\nType " + order.caseType + ", Status " +
                          order.status + "\nDate " + day};
    }
    return cases;
}

Result<QImage> IteroPortal::GetPicture(int number, Job& job) {
    // The folder and the archive in it vanish on return; the picture is read into memory before
    // that.
    const QTemporaryDir folder;
    const QString archive = folder.filePath("gallery.zip");
    const auto call = itero::Download(m_place, m_orders[number].id, "IMAGE_GALLERY", archive);
    if (Status got = m_client.Run(call, job); !got) return tl::unexpected(got.error());
    const QImage picture = Unpack(archive, folder.path()) ? QImage(folder.filePath("gallery.jpg")) : QImage();
    if (picture.isNull()) return Fail(Failure::Kind::BadFile, "Error loading preview");
    return picture;
}

// Asks for the archive up to three times: at once, after 30 seconds and after 60 more. Any failure
// but a cancelled job leads to the next try, and the last error is returned if none works. The
// number must be a place in the latest list from FindCases.
Status IteroPortal::Fetch(int number, const QString& folder, Job& job) {
    const itero::Order& order = m_orders[number];
    const QTemporaryDir packed;
    const QString archive = packed.filePath("scans.zip");
    const auto call = itero::Download(m_place, order.id, "IDE", archive);
    Status got = m_client.Run(call, job);
    for (const int seconds : waits) {
        if (got || job.IsCancelled()) break;
        if (Status waited = Wait(seconds, job); !waited) return waited;
        got = m_client.Run(call, job);
    }
    if (!got) return got;
    if (!Unpack(archive, folder)) return Fail(Failure::Kind::BadFile, "Failed to download order, please try again.");
    // The list of imported orders is only a help to find them again.
    (void)m_client.Run(itero::SaveOrder(m_account, order), job);
    return {};
}
