#include <gtest/gtest.h>

#include <QCoreApplication>
#include <optional>

namespace {

/// All tests share one application, as all of the program does.
class Application : public testing::Environment {
    void SetUp() override { m_application.emplace(m_argc, m_argv); }
    void TearDown() override { m_application.reset(); }

    char m_name[17] = "foundation_tests";
    char* m_argv[2] = {m_name, nullptr};
    int m_argc = 1;
    std::optional<QCoreApplication> m_application;
};
const auto* const application = testing::AddGlobalTestEnvironment(new Application);

}  // namespace
