/*
 * Tests sending, fetching and comparing projects with two users who share one server. Each Clinic
 * has a folder, a client and a record of known versions, and its methods chain the transfer
 * functions as a program would. The tests change files on one side or make a transfer fail, then
 * check what Compare reports and that no plan is lost.
 */
#include <QDir>

#include "cloud/calls.h"
#include "cloud/tests/Server.h"
#include "cloud/transfers/ProjectContent.h"
#include "cloud/transfers/ProjectTransfer.h"

using namespace ssc;
using Change = KnownVersions::Change;

namespace {

/// One user's computer.
struct Clinic {
    Clinic(const QString& folder) : folder(folder) { QDir().mkpath(folder); }

    void Save(const QString& name, const QByteArray& plan) const {
        for (const char* suffix : {".pr", ".mobile", ".qvpr"}) {
            QFile file(folder + '/' + name + suffix);
            ASSERT_TRUE(file.open(QIODevice::WriteOnly));
            // The suffix is part of the content, so the three files differ. Plan takes the three
            // characters of ".pr" off again.
            file.write(plan + suffix);
        }
    }
    QByteArray Plan(const QString& name) const {
        QFile file(folder + '/' + name + ".pr");
        return file.open(QIODevice::ReadOnly) ? file.readAll().chopped(3) : QByteArray();
    }
    Status Send(const QString& name) {
        return UploadProject(client, *versions, {{"study", {}}, name, folder, "Implants"}, Job::Silent());
    }
    ProjectFile There(const QString& name) {
        const auto page = client.Run(calls::Projects(1, 10));
        for (const ProjectFile& file : page ? page->data.value(0).files : QList<ProjectFile>())
            if (file.name == CloudFileName(name)) return file;
        // A project that isn't there gives an empty record, not a failure.
        return {};
    }
    Change Changed(const QString& name) {
        return versions->Compare("study", There(name), ContentOfProject(folder, name));
    }
    Status Fetch(const QString& name, const QString& as) {
        const QTemporaryDir unpacked;
        const ProjectFile file = There(name);
        if (Status got = DownloadProject(client, "study", file, unpacked.path(), Job::Silent()); !got) return got;
        if (Status put = InstallProject(unpacked.path(), folder, as); !put) return put;
        // Under another name, the user's own copy was not replaced. The empty content says that he
        // has seen the cloud's version but that his copy differs, so Compare gives Here instead of
        // Both.
        const QString same = as == name ? ContentOfProject(folder, as) : QString();
        return versions->Note("study", file.name, {file.file.changeDate, same});
    }

    QString folder;
    Client client;
    // Made only after signing in, since the account names the file with the record.
    std::unique_ptr<KnownVersions> versions;
};

}  // namespace

class TransferTest : public CloudTest {
protected:
    void SetUp() override {
        // The base comes first: it starts the server and sets the address that SignIn needs.
        CloudTest::SetUp();
        for (const auto& [clinic, user] : {std::pair(&a, "a@clinic.test"), std::pair(&b, "b@clinic.test")}) {
            SignIn(clinic->client, user);
            clinic->versions = std::make_unique<KnownVersions>(clinic->client.account());
        }
    }
    /// Qt tries again by itself where a line that was kept open breaks.
    void Cut(int tenths) { Expect({{"path", "project/file"}, {"cut", tenths / 10.0}, {"count", 10}}); }

    Clinic a{At("a")}, b{At("b")};
};

TEST_F(TransferTest, LosesNoChangeWhenBothWorkOnAProject) {
    a.Save("Plan", "first");
    ASSERT_TRUE(a.Send("Plan"));
    EXPECT_EQ(a.Changed("Plan"), Change::None);
    ASSERT_TRUE(a.client.Run(calls::ShareFile("study", "Plan.zip", {"b@clinic.test", "Look", false, true})));
    ASSERT_TRUE(b.Fetch("Plan", "Plan"));
    EXPECT_EQ(b.Plan("Plan"), "first");
    EXPECT_EQ(b.Changed("Plan"), Change::None);

    a.Save("Plan", "by a");
    EXPECT_EQ(a.Changed("Plan"), Change::Here);
    ASSERT_TRUE(a.Send("Plan"));
    EXPECT_EQ(b.Changed("Plan"), Change::There);
    b.Save("Plan", "by b");
    // Here (1) and There (2) add up to Both (3): his content is no longer the noted one, and the
    // cloud's date isn't either.
    EXPECT_EQ(b.Changed("Plan"), Change::Both);
    EXPECT_FALSE(b.Send("Plan"));
    ASSERT_TRUE(b.Fetch("Plan", "Plan 2"));
    EXPECT_EQ(b.Plan("Plan 2"), "by a");
    EXPECT_EQ(b.Plan("Plan"), "by b");

    // Once he has the other version, his own may follow it.
    EXPECT_EQ(b.Changed("Plan"), Change::Here);
    ASSERT_TRUE(b.Send("Plan"));
    EXPECT_EQ(a.Changed("Plan"), Change::There);
    ASSERT_TRUE(a.Fetch("Plan", "Plan"));
    EXPECT_EQ(a.Plan("Plan"), "by b");
}

TEST_F(TransferTest, BeginsAnewAfterALostConnection) {
    for (int tenth = 1; tenth < 10; ++tenth) {
        // Each round has another digit as its content. With the same one, Send would find the
        // cloud up to date and transfer no archive, so the cut would miss it.
        a.Save("Plan", QByteArray(50000, '0' + tenth));
        Cut(tenth);
        EXPECT_FALSE(a.Send("Plan"));
        // An empty fault takes the place of the cut, so that the repeat can succeed.
        Expect({});
        ASSERT_TRUE(a.Send("Plan"));
        const auto shared = a.client.Run(calls::ShareFile("study", "Plan.zip", {"b@clinic.test", "", false, true}));
        // Sharing works in the first round only; later the file is shared already, and sending it
        // anew has not ended that.
        EXPECT_EQ(shared.has_value(), tenth == 1);

        const QByteArray before = b.Plan("Plan");
        Cut(tenth);
        EXPECT_FALSE(b.Fetch("Plan", "Plan"));
        Expect({});
        // The download fails before InstallProject is reached, so the folder keeps the plan of the
        // round before, or nothing in the first.
        EXPECT_EQ(b.Plan("Plan"), before);
        ASSERT_TRUE(b.Fetch("Plan", "Plan"));
        EXPECT_EQ(b.Plan("Plan"), a.Plan("Plan"));
    }
}

TEST_F(TransferTest, KnowsWhatItSentWhenOnlyTheAnswerWasLost) {
    a.Save("Plan", "first");
    Expect({{"path", "project/file"}, {"body", "lost"}});
    EXPECT_FALSE(a.Send("Plan"));
    // Nothing was noted, but the content in the cloud equals the local one, and Compare looks at
    // that first.
    EXPECT_EQ(a.Changed("Plan"), Change::None);
    EXPECT_TRUE(a.Send("Plan"));
}
