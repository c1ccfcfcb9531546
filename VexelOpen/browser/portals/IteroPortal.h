/*
 * Declares a ScannerPortal for iTero that keeps the token, accounts, place and orders between
 * calls, so that a later call can build on what an earlier one fetched.
 */
#pragma once

#include "VexelOpen/browser/portals/ScannerPortal.h"
#include "cloud/portals.h"

namespace ssc {
/* The class holds just a reference to the client, so its name is enough here. */
class Client;
}

class IteroPortal : public ScannerPortal {
public:
    explicit IteroPortal(ssc::Client& client) : m_client(client) {}

    QString name() const override { return "iTero"; }
    QStringList columns() const override;
    Result<Login> CheckLogin(Job& job) override;
    Status Leave(Job& job) override;
    Result<QStringList> FindAccounts(Job& job) override;
    Result<QList<Case>> FindCases(int account, Job& job) override;
    Result<QImage> GetPicture(int number, Job& job) override;
    Status Fetch(int number, const QString& folder, Job& job) override;

private:
    ssc::Client& m_client;
    ssc::itero::Token m_token;
    QList<ssc::itero::Account> m_accounts;
    qint64 m_account = 0;
    ssc::itero::Place m_place;
    QList<ssc::itero::Order> m_orders;
};
