#include <gmock/gmock.h>

#include <QCoreApplication>

#include "foundation/cloud/EventThrottle.h"
#include "foundation/cloud/HelpSupportUtil.h"
#include "foundation/cloud/OrderIds.h"
#include "foundation/cloud/QSignalThrottler.h"

namespace {

TEST(EventThrottle, KeepsTheNewestOfEachTransfer) {
    EventThrottle<QString> throttle;
    EXPECT_TRUE(throttle.push(7, "first"));
    EXPECT_FALSE(throttle.push(7, "second"));
    EXPECT_TRUE(throttle.push(8, "other"));
    EXPECT_EQ(throttle.pop(7), "second");
    EXPECT_EQ(throttle.pop(7), "");
    EXPECT_TRUE(throttle.push(7, "third"));
}

TEST(QSignalThrottler, OneValueAnIntervalIsPassedOn) {
    QSignalThrottler throttler(5, nullptr);
    std::vector<float> heard;
    QObject::connect(&throttler, &QSignalThrottler::throttledSignal, [&](float value) { heard.push_back(value); });
    for (const float value : {1.f, 2.f, 3.f}) throttler.onEvent(value);
    while (heard.empty()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_THAT(heard, testing::ElementsAre(3.f));
}

TEST(OrderIds, AreThoseThatThePortalHasStored) {
    EXPECT_EQ(OrderIds::Hash(OrderIds::OfProject("1.2", "Łódź")), "8c941623-74d6-5ed5-9b64-2eeedc1d57f4");
    const QString patient(20, 'p');
    EXPECT_EQ(OrderIds::CaseOf("Plan of the lower jaw", patient), "Plan of t");
    EXPECT_EQ(OrderIds::CaseOf("Plan", patient + patient), "P");
    EXPECT_EQ(OrderIds::CaseOf({}, patient + patient), "_");
}

TEST(HelpSupportUtil, NeedsASessionAndOpensOnlyPages) {
    auto& services = HelpSupportUtil::services();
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
        answer("file:///usr/bin/true");
    };
    HelpSupportUtil::openTicket(client);
    EXPECT_THAT(errors, testing::ElementsAre("Cloud session is required to open this link.",
                                             "Ticketing is not available yet."));
    EXPECT_EQ(requests.at(0).username, "jane");
    EXPECT_FALSE(HelpSupportUtil::isElearningConfigured(client));
    services = {};
}

}  // namespace
