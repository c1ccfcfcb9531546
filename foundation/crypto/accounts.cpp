/*
 * Keeps a numbered list of accounts: entry 0 lies under "UserName0", "Password0" and "Server0". No
 * count is stored; the first empty name ends the list, so entries must follow one another without
 * a gap.
 */
#include "foundation/crypto/accounts.h"

#include "foundation/crypto/ProtectedValues.h"

void storeUsername(bool remember) {
    const QString userName = ReadProtectedValue("UserName");
    const int known = findUserIndex(userName);
    // Comes before the password is read below, so the entry in the list loses it too.
    if (!remember) WriteProtectedValue("Password", {});
    // An unknown name goes to the index after the last: with accounts 0 and 1 that is 2.
    setUserData(known >= 0 ? known : getUsersCount(), userName, ReadProtectedValue("Password"),
                ReadProtectedValue("Server"));
}

int findUserIndex(const QString& userName) {
    if (userName.isEmpty()) return -1;
    for (int i = 0;; ++i) {
        const QString name = getUserName(i);
        if (name.isEmpty()) return -1;
        if (name == userName) return i;
    }
}

int getUsersCount() {
    int count = 0;
    while (!getUserName(count).isEmpty()) ++count;
    return count;
}

void setUserData(int index, const QString& userName, const QString& password, const QString& server) {
    const QString number = QString::number(index);
    WriteProtectedValue("UserName" + number, userName);
    WriteProtectedValue("Password" + number, password);
    WriteProtectedValue("Server" + number, server);
}

void getUserData(int index, QString& userName, QString& password, QString& server) {
    const QString number = QString::number(index);
    userName = getUserName(index);
    password = ReadProtectedValue("Password" + number);
    server = ReadProtectedValue("Server" + number);
}

QString getUserName(int index) {
    return ReadProtectedValue("UserName" + QString::number(index));
}

void deleteAllUsers() {
    // Runs from the end, so that a stop halfway leaves a list without gaps.
    for (int i = getUsersCount(); i >= 0; --i) setUserData(i, {}, {}, {});
}
