/*
 * Declares a scanner portal that reaches its service through a client it holds by reference and
 * doesn't own, so the client must outlive the portal. Its case list is a member and lasts between
 * calls.
 */
#pragma once

#include "VexelOpen/browser/portals/ScannerPortal.h"
#include "cloud/portals.h"

namespace ssc {
class Client;
}

class ThreeShapePortal : public ScannerPortal {
public:
    explicit ThreeShapePortal(ssc::Client& client) : m_client(client) {}

    QString name() const override { return "3Shape"; }
    QStringList columns() const override;
    Result<Login> CheckLogin(Job& job) override;
    Status Leave(Job& job) override;
    Result<QList<Case>> FindCases(int account, Job& job) override;
    Status Fetch(int number, const QString& folder, Job& job) override;

private:
    ssc::Client& m_client;
    QList<ssc::threeShape::Case> m_cases;
};
