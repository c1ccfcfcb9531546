/*
 * Stored order ids are pinned to exact results, and the help links are driven through replaceable
 * service functions instead of a real cloud. The link test goes from no session to a session whose
 * link is refused, and collects the errors shown on the way.
 */
#include <gmock/gmock.h>

#include <QCoreApplication>

#include "foundation/cloud/HelpSupportUtil.h"
#include "foundation/cloud/OrderIds.h"

namespace {

TEST(OrderIds, AreThoseThatThePortalHasStored) {
    EXPECT_EQ(OrderIds::Hash(OrderIds::OfProject("1.2", "Łódź")), "8c941623-74d6-5ed5-9b64-2eeedc1d57f4");
    const QString patient(20, 'p');
    // A longer patient name leaves less room for the case: 20 letters leave nine, 40 leave just
    // one, and an empty case still yields a character.
    EXPECT_EQ(OrderIds::CaseOf("Plan of the lower jaw", patient), "Plan of t");
    EXPECT_EQ(OrderIds::CaseOf("Plan", patient + patient), "P");
    EXPECT_EQ(OrderIds::CaseOf({}, patient + patient), "_");
}

TEST(HelpSupportUtil, NeedsASessionAndOpensOnlyPages) {
    auto& services = HelpSupportUtil::services();
    // The fakes ignore this pointer, so an address of another type will do as long as nobody
    // dereferences it.
    const auto client = reinterpret_cast<ssc::Client*>(&services);
    std::vector<std::string> errors;
    std::vector<ServerLinkRequest> requests;
    services.showError = [&](const QString& message, const QString&, QWidget*) {
        errors.push_back(message.toStdString());
    };
    HelpSupportUtil::openTicket(client);
    services.sessionUser = [](ssc::Client*) { return HelpServices::User{"jane", true, ""}; };
    services.requestLink = [&](ssc::Client*, const ServerLinkRequest& request, auto answer) {
        requests.push_back(request);
        // A link to a local file must not be opened; the user gets the second error instead.
        answer("file:///usr/bin/true");
    };
    HelpSupportUtil::openTicket(client);
    EXPECT_THAT(errors, testing::ElementsAre("Cloud session is required to open this link.",
                                             "Ticketing is not available yet."));
    EXPECT_EQ(requests.at(0).username, "jane");
    EXPECT_FALSE(HelpSupportUtil::isElearningConfigured(client));
    // The services are shared and their lambdas refer to locals of this test, so they must go
    // before it returns.
    services = {};
}

}  // namespace
