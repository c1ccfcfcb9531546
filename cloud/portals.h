/*
 * Holds the records that the two portals' answers are read into, and declares the calls that fetch
 * them. Each record's Fields pairs the keys with the members, and the JSON templates use that one
 * list for reading and writing. The portals have a namespace each, since both need a Token, a
 * GetToken and a Download of their own. Ids, hashes and tokens from one answer are the arguments
 * of the next call.
 */
#pragma once

#include "cloud/Call.h"

// Scanner makers' portals. The cloud server knows who the user is there. Members are named after the portals' keys.

namespace ssc::itero {

// `accessToken` and `apiBaseUrl` are what Accounts and PairAccount work with.
struct Token {
    bool isLoggedIn = false;
    QString accessToken, loginUrl, apiBaseUrl;

    // Keys are matched exactly, with their case. A misspelt one raises no error; its member just
    // keeps the default.
    static void Fields(auto&& field) {
        field("isLoggedIn", &Token::isLoggedIn);
        field("accessToken", &Token::accessToken);
        field("loginUrl", &Token::loginUrl);
        field("apiBaseUrl", &Token::apiBaseUrl);
    }
};

// `id` goes to PairAccount for the account's token, and to SavedOrders and SaveOrder to tell whose
// orders are meant.
struct Account {
    qint64 id = 0;
    QString name;

    static void Fields(auto&& field) {
        field("AccountId", &Account::id);
        field("AccountName", &Account::name);
    }
};

struct Order {
    // 0 when the answer lacks the key.
    qint64 id = 0, companyId = 0, doctorId = 0, patientId = 0;
    // The date stays text, just as the portal wrote it, so nothing is lost by parsing and a caller
    // has to parse it himself.
    QString orderCode, caseType, companyName, doctorName, status, notes, scanningDate;
    QString patientName, firstName, lastName, chartNumber;

    static void Fields(auto&& field) {
        field("OrderId", &Order::id);
        field("OrderCode", &Order::orderCode);
        field("CaseType", &Order::caseType);
        field("CompanyId", &Order::companyId);
        field("CompanyName", &Order::companyName);
        field("DoctorId", &Order::doctorId);
        field("DoctorName", &Order::doctorName);
        field("PatientId", &Order::patientId);
        field("PatientChartNumber", &Order::chartNumber);
        field("PatientFirstName", &Order::firstName);
        field("PatientLastName", &Order::lastName);
        field("PatientName", &Order::patientName);
        // Two keys fill one member. With both present the second wins, as it is listed later; when
        // written, both get the same value, and SaveOrder takes one out again.
        field("ScanningDate", &Order::scanningDate);
        field("ScanDate", &Order::scanningDate);  // of newer ones
        field("Status", &Order::status);
        field("Notes", &Order::notes);
    }
};

struct OrderPage {
    // False by default, so a loop over the pages ends when the key is missing.
    bool hasMore = false;
    qint64 pageSize = 0, offset = 0;
    QList<Order> results;

    static void Fields(auto&& field) {
        field("HasMore", &OrderPage::hasMore);
        field("PageSize", &OrderPage::pageSize);
        field("Offset", &OrderPage::offset);
        field("Results", &OrderPage::results);
    }
};

Call<Token> GetToken();
Call<void> DeleteToken();
// These come from the cloud server, not the portal, and lack the doctor's name and the status.
Call<QList<Order>> SavedOrders(qint64 account);
Call<void> SaveOrder(qint64 account, const Order& order);

// At the portal itself.
Call<QList<Account>> Accounts(const Token& token);
/// Gives the token for what belongs to the account.
Call<QString> PairAccount(const Token& token, qint64 account);
// Where and as whom to ask the portal: the address is that of the Token, the token usually the one
// from PairAccount.
struct Place {
    QString apiBaseUrl, token;
};
/// A laboratory has no doctors.
Call<bool> IsLaboratory(const Place& place);
// Ask again with a later offset while OrderPage::hasMore is set.
Call<OrderPage> PracticeOrders(const Place& place, qint64 offset, qint64 pageSize);
// Takes no offset, unlike the practice's orders.
Call<OrderPage> LabOrders(const Place& place);
/// `what`: "IMAGE_GALLERY" or "IDE", the scans. Both are archives.
Call<void> Download(const Place& place, qint64 order, const QString& what, const QString& target);

}  // namespace ssc::itero

namespace ssc::threeShape {

// Holds no access token, because the calls for this portal go through the cloud server. The key is
// "loggedIn" here, without the "is" of the other portal.
struct Token {
    bool loggedIn = false;
    QString loginUrl;

    static void Fields(auto&& field) {
        field("loggedIn", &Token::loggedIn);
        field("loginUrl", &Token::loginUrl);
    }
};

struct Actor {
    QString name;
    static void Fields(auto&& field) { field("Name", &Actor::name); }
};

struct Restoration {
    QString tooth, type;
    static void Fields(auto&& field) {
        // The key is accepted in two spellings because matching heeds case. Whichever is there
        // fills `tooth`; "UNN" wins over "Unn" if both are.
        field("Unn", &Restoration::tooth);
        field("UNN", &Restoration::tooth);
        field("RestorationType", &Restoration::type);
    }
};

// The middle level of a case: a Case lists these, and each lists its restorations. It has a
// delivery date of its own besides that of the case.
struct ModelElement {
    QString deliveryDate;
    QList<Restoration> restorations;
    static void Fields(auto&& field) {
        field("DeliveryDate", &ModelElement::deliveryDate);
        field("Restorations", &ModelElement::restorations);
    }
};

/// An attachment or a scan.
struct File {
    // `hash` is what Download asks for; `name` plays no part in the request. Keys that an entry
    // lacks leave their members empty.
    QString name, hash, fileType, type, jawType;
    static void Fields(auto&& field) {
        field("Name", &File::name);
        field("Hash", &File::hash);
        field("FileType", &File::fileType);
        field("Type", &File::type);
        field("JawType", &File::jawType);
    }
};

// `id` is the other half of what Download needs, beside a file's hash. Attachments and scans share
// one type but stay in separate lists.
struct Case {
    QString id, patientName, state, stateFlag, deliveryDate, orderNumber;
    QList<Actor> actors;
    QList<ModelElement> modelElements;
    QList<File> attachments, scans;

    static void Fields(auto&& field) {
        field("Id", &Case::id);
        field("PatientName", &Case::patientName);
        field("State", &Case::state);
        field("StateFlag", &Case::stateFlag);
        field("DeliveryDate", &Case::deliveryDate);
        field("ThreeShapeOrderNo", &Case::orderNumber);
        field("Actors", &Case::actors);
        field("ModelElements", &Case::modelElements);
        field("Attachments", &Case::attachments);
        field("Scans", &Case::scans);
    }
};

// Has no flag for further pages, unlike OrderPage.
struct CasePage {
    QList<Case> cases;
    qint64 count = 0;
    static void Fields(auto&& field) {
        field("Cases", &CasePage::cases);
        field("Count", &CasePage::count);
    }
};

Call<Token> GetToken();
/// Begins a login, and tells its page.
Call<Token> GetLogin();
// Asks the cloud server to delete the token; a Token that the caller still holds isn't changed.
Call<void> DeleteToken();
/// Pages count from 0.
Call<CasePage> Cases(int page);
// Takes `caseId` and `hash` as they were read; they are encoded for the path inside, so encoding
// them before would do it twice.
Call<void> Download(const QString& caseId, const QString& hash, const QString& target);

}  // namespace ssc::threeShape
