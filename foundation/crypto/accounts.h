#pragma once

#include <QString>

// The cloud accounts used on this computer, for the menu of the sign-in window. They lie among the
// protected values, as does the current sign-in: "UserName", "Password" and "Server".

/// Adds the current sign-in or updates its entry; without `remember` its password is forgotten.
void storeUsername(bool remember);
/// -1 when there is none. Upper and lower case differ.
int findUserIndex(const QString& userName);
int getUsersCount();
void setUserData(int index, const QString& userName, const QString& password, const QString& server);
void getUserData(int index, QString& userName, QString& password, QString& server);
QString getUserName(int index);
void deleteAllUsers();
