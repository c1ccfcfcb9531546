/*
 * Builds the calls for both portals, by two routes. Relative paths go to the cloud server, which
 * serves tokens, saved iTero orders and everything of threeShape; addresses that begin with
 * `apiBaseUrl` go to the iTero portal itself and carry a token. There the order matters: GetToken
 * gives the address and first token, Accounts the accounts, PairAccount the token for one of them,
 * and a Place made of address and token then opens its orders and downloads.
 */
#include "cloud/portals.h"

namespace ssc {

namespace {

template <class T>
Call<T> Get(const QString& path, const QList<QPair<QString, QString>>& values = {}, const QString& token = {}) {
    return {{path, false, values, {}, {}, {}, token, {}}, &ReadJson<T>};
}
// The last field names the HTTP method where getting or posting won't do; elsewhere it is empty.
Call<void> Delete(const QString& path) {
    return {{path, false, {}, {}, {}, {}, {}, "DELETE"}, &ReadNothing};
}

/// The iTero portal wraps its answers.
QJsonValue DataOf(const Answer& answer) {
    // Gives Undefined when the body isn't a JSON object or has no "Data", so readers can tell that
    // from an empty value.
    return QJsonDocument::fromJson(answer.body).object().value("Data");
}

template <class T>
Result<T> ReadData(const Answer& answer) {
    const QJsonValue data = DataOf(answer);
    if (data.isUndefined()) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
    // The braces matter: FromJson leaves a value alone when the type doesn't fit, and a plain bool
    // would then be uninitialised. "Data" of the wrong type thus gives defaults, not a failure.
    T value{};
    FromJson(data, value);
    return value;
}

template <class T>
Call<T> GetData(const itero::Place& place, const QString& path, const QList<QPair<QString, QString>>& values = {}) {
    return {{place.apiBaseUrl + "/api/third-party/" + path, false, values, {}, {}, {}, place.token, {}}, &ReadData<T>};
}

}  // namespace

namespace itero {

Call<Token> GetToken() {
    return Get<Token>("itero/token");
}
Call<void> DeleteToken() {
    return Delete("itero/token");
}
Call<QList<Order>> SavedOrders(qint64 account) {
    return Get<QList<Order>>("itero/savedOrders", {{"accountId", QString::number(account)}});
}
Call<void> SaveOrder(qint64 account, const Order& order) {
    QJsonObject saved = ToJson(order).toObject();
    // Order writes its date under both "ScanningDate" and "ScanDate", so removing the second loses
    // nothing. The doctor's name and the status are not saved, and are empty when SavedOrders
    // reads the order back.
    for (const char* key : {"ScanDate", "DoctorName", "Status"}) saved.remove(key);
    const QByteArray text = QJsonDocument(saved).toJson(QJsonDocument::Compact);
    return {{"itero/savedOrders",
             true,
             {{"accountId", QString::number(account)}, {"order", QString::fromUtf8(text)}},
             {},
             {},
             {},
             {},
             {}},
            &ReadNothing};
}

Call<QList<Account>> Accounts(const Token& token) {
    // No account is paired yet, so the token of the login itself is used.
    return GetData<QList<Account>>({token.apiBaseUrl, token.accessToken}, "v1/related-accounts");
}
Call<QString> PairAccount(const Token& token, qint64 account) {
    const QJsonObject wanted{{"AccountId", QString::number(account)}, {"CallbackUrl", ""}};
    // A PUT with a JSON body. The token it gives belongs in a Place, together with the same
    // `apiBaseUrl`.
    return {{token.apiBaseUrl + "/api/third-party/v1/pair-account",
             true,
             {},
             QJsonValue(wanted),
             {},
             {},
             token.accessToken,
             "PUT"},
            [](const Answer& answer) -> Result<QString> {
                // Any missing step on the way gives Undefined and ends as an empty string, so one
                // check covers them all.
                const QString token = DataOf(answer)["OAuthResponse"]["access_token"].toString();
                if (token.isEmpty()) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
                return token;
            }};
}
Call<bool> IsLaboratory(const Place& place) {
    Call<bool> call = GetData<bool>(place, "v2/practice-configuration");
    // GetData is used for the address and token; its reader would look for a bool, but the answer
    // has to be drawn from a list.
    call.read = [](const Answer& answer) -> Result<bool> {
        const QJsonValue doctors = DataOf(answer)["Doctors"];
        // Without this check a missing list would count as empty and make a practice a laboratory.
        // [] gives true, one doctor gives false, no list fails.
        if (!doctors.isArray()) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
        return doctors.toArray().isEmpty();
    };
    return call;
}
Call<OrderPage> PracticeOrders(const Place& place, qint64 offset, qint64 pageSize) {
    return GetData<OrderPage>(place, "v2/orders/practice",
                              {{"Offset", QString::number(offset)}, {"pageSize", QString::number(pageSize)}});
}
Call<OrderPage> LabOrders(const Place& place) {
    return GetData<OrderPage>(place, "v2/orders/lab");
}
Call<void> Download(const Place& place, qint64 order, const QString& what, const QString& target) {
    // Order 42 with "IDE" gives /api/third-party/v1/order/42/download/IDE. The base address is
    // added afterwards, so a percent sign in it can't be mistaken for a marker.
    const QString path = QString("/api/third-party/v1/order/%1/download/%2").arg(order).arg(what);
    return {{place.apiBaseUrl + path, false, {}, {}, {}, target, place.token, {}}, &ReadNothing};
}

}  // namespace itero

namespace threeShape {

Call<Token> GetToken() {
    return Get<Token>("threeShape/token");
}
Call<Token> GetLogin() {
    return Get<Token>("threeShape/login");
}
Call<void> DeleteToken() {
    return Delete("threeShape/token");
}
Call<CasePage> Cases(int page) {
    return Get<CasePage>("threeShape/cases", {{"page", QString::number(page)}});
}
Call<void> Download(const QString& caseId, const QString& hash, const QString& target) {
    // Encodes one part of the path at a time, so that a slash inside it doesn't split the path:
    // "a/b=" becomes "a%2Fb%3D". The slashes between the parts must stay outside.
    const auto part = [](const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); };
    return {{"threeShape/cases/" + part(caseId) + "/attachments/" + part(hash), false, {}, {}, {}, target, {}, {}},
            &ReadNothing};
}

}  // namespace threeShape

}  // namespace ssc
