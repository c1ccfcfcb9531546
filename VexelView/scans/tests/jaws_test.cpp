/*
 * Checks how scans of two jaws are recognised and brought into one frame. File names tell which
 * part a file shows; then the jaws fit as they are, or a bite scan or a side file says how to move
 * them. The tests write real files into temporary folders, spoil the frame of one jaw by a known
 * motion, read the set and compare the result with the unspoiled scan. The last test adds side
 * files one after another to see which of them decides.
 */
#include <gtest/gtest.h>
#include <vtkTransform.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelView/scans/JawSet.h"
#include "VexelView/scans/ScanNames.h"
#include "VexelView/scans/SideFiles.h"
#include "testing/phantom/head.h"

using ml::vec3d;

TEST(JawSet, TellsFromNamesWhatFilesShow) {
    using enum ScannedPart;
    // Only the file's own name counts, not the folder "lower" in the first row. A bite goes before
    // the jaws that it names, both jaws without a bite tell nothing, and "lower" within "Flower"
    // is not a word.
    const std::pair<const char*, ScannedPart> names[] = {{"/x/lower/Miller_UpperJawScan.stl", UpperJaw},
                                                         {"Maxillary.ply", UpperJaw},
                                                         {"2027-MANDIBLE-1.stl", LowerJaw},
                                                         {"Unterkiefer.obj", LowerJaw},
                                                         {"Bite upper lower.stl", Bite},
                                                         {"upper and lower.stl", Unknown},
                                                         {"Flower.stl", Unknown}};
    for (const auto& [name, part] : names) EXPECT_EQ(PartOf(name), part) << name;
}

namespace {

const phantom::Mesh& Scan(phantom::Jaw jaw) {
    static const auto make = [](phantom::Jaw which) {
        phantom::ScanOptions options;
        options.jaw = which;
        options.triangles = 80'000;
        return phantom::Head().Scan(options);
    };
    // Both jaws are made at the first call, whichever is asked for, from heads with the same
    // default options. They therefore share one frame and already stand in their bite.
    static const phantom::Mesh upper = make(phantom::Jaw::Upper), lower = make(phantom::Jaw::Lower);
    return jaw == phantom::Jaw::Upper ? upper : lower;
}

/// A quarter turn and a shift: the frame of another scan.
std::array<float, 3> Away(const std::array<float, 3>& p) {
    // For example (10, 20, 0) goes to (-20 + 15, 10 - 40, 0 + 90) = (-5, -30, 90).
    return {-p[1] + 15, p[0] - 40, p[2] + 90};
}

// Takes the mesh by value, so the shared scan that Scan returns stays as it is.
phantom::Mesh Moved(phantom::Mesh mesh) {
    for (auto& p : mesh.points) p = Away(p);
    return mesh;
}

/// The cheek sides of both jaws at the left.
phantom::Mesh Bite() {
    phantom::Mesh bite;
    for (const auto jaw : {phantom::Jaw::Upper, phantom::Jaw::Lower}) {
        const phantom::Mesh& all = Scan(jaw);
        // Taken before the points are appended: the triangles of the second jaw count from its own
        // first point and must be raised by the number of points already there.
        const auto first = std::uint32_t(bite.points.size());
        bite.points.insert(bite.points.end(), all.points.begin(), all.points.end());
        for (const auto& [a, b, c] : all.triangles) {
            const vec3d p(all.points[a].data()), q(all.points[b].data()), r(all.points[c].data());
            // Keeps triangles with a corner beyond 8 mm on the left whose normal points further to
            // that side. The points of the others stay in the list, so the indices remain valid.
            if (p.x > 8 && cross(q - p, r - p).x > 0) bite.triangles.push_back({first + a, first + b, first + c});
        }
    }
    return bite;
}

// Looks for the nearest point instead of the one with the same index, since STL stores corners
// triangle by triangle and the order may change on the way. Each fiftieth point is tried to keep
// this search short.
double Error(xPolyData& mesh, const phantom::Mesh& truth) {
    double worst = 0;
    for (std::size_t i = 0; i < truth.points.size(); i += 50) {
        double nearest = 1e9;
        // Compares squared distances and takes the root once for each tried point. A mesh without
        // points would give sqrt(1e9), about 31623, and so fail any limit.
        for (const ml::vec3f& p : mesh.Points())
            nearest = std::min(nearest, distance2(vec3d(p), vec3d(truth.points[i].data())));
        worst = std::max(worst, std::sqrt(nearest));
    }
    return worst;
}

}  // namespace

TEST(JawSet, BringsJawsTogetherAsTheyBite) {
    const QTemporaryDir folder;
    const QString upper = folder.filePath("Miller upper.stl"), lower = folder.filePath("Miller Lower.stl"),
                  bite = folder.filePath("Miller bite.stl"), info = folder.filePath("Miller.scanInfo");
    // The assertion leaves only this lambda, not the test; it also needs a lambda that returns
    // nothing.
    const auto write = [](const phantom::Mesh& mesh, const QString& file) {
        ASSERT_TRUE(phantom::Write(mesh, file.toStdString()));
    };
    write(Scan(phantom::Jaw::Upper), upper);
    write(Scan(phantom::Jaw::Lower), lower);
    // One jaw with a bite is no set, while both jaws are one in either order.
    EXPECT_FALSE(jawset::IsSet({upper, bite}));
    ASSERT_TRUE(jawset::IsSet({lower, upper}));
    auto read = jawset::Read({lower, upper}, Job::Silent());
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->Together) << "from one frame";
    EXPECT_TRUE(read->Notes.isEmpty());

    // Overwrites the lower jaw under the same name. Now nothing tells how the two belong together,
    // and reading still succeeds but says so.
    write(Moved(Scan(phantom::Jaw::Lower)), lower);
    EXPECT_FALSE(jawset::Read({lower, upper}, Job::Silent())->Together);
    // The bite gets the same motion as the lower jaw. It has to be fitted to the upper one, and
    // the lower jaw follows it back to its old place.
    write(Moved(Bite()), bite);
    read = jawset::Read({lower, upper, bite}, Job::Silent());
    ASSERT_TRUE(read);
    ASSERT_TRUE(read->Together) << read->Notes.join(' ').toStdString();
    EXPECT_LT(Error(*read->Lower, Scan(phantom::Jaw::Lower)), 0.05);

    // A file beside the scans knows it as well, and the user hears of that.
    QFile file(info);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The inverse of Away, with the shift in the last row, so points multiply from the left. (-5,
    // -30, 90) gives x = -30 + 40 = 10, y = 5 + 15 = 20 and z = 90 - 90 = 0, the point that Away
    // started from. The file name is in capitals to show that case doesn't matter.
    file.write(
        "<Scans><ScanFile><FileName>MILLER LOWER.STL</FileName><TransformationMatrix>"
        "<_00>0</_00><_01>-1</_01><_02>0</_02><_03>0</_03><_10>1</_10><_11>0</_11><_12>0</_12><_13>0</_13>"
        "<_20>0</_20><_21>0</_21><_22>1</_22><_23>0</_23><_30>40</_30><_31>15</_31><_32>-90</_32><_33>1</_33>"
        "</TransformationMatrix></ScanFile></Scans>");
    // Closed before reading, or part of the text could still be in the buffer.
    file.close();
    // The bite is not in this list, so the place can only come from the side file. It holds exact
    // numbers, hence the limit of 0.001 instead of 0.05 for a fitted bite.
    read = jawset::Read({lower, upper, "Miller 3.stl"}, Job::Silent());
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->Together);
    EXPECT_LT(Error(*read->Lower, Scan(phantom::Jaw::Lower)), 0.001);
    EXPECT_TRUE(read->Notes.join(' ').contains("Miller.scanInfo"));
    EXPECT_TRUE(read->Notes.join(' ').contains("Miller 3.stl")) << "it may be part of a jaw";
}

TEST(JawSet, FollowsTheSideFileOfALaterScan) {
    const QTemporaryDir folder;
    // Returns the full path for the list of files; the file closes as the lambda ends, before
    // anything reads it.
    const auto write = [&](const char* name, const QByteArray& text) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        return file.fileName();
    };
    const QByteArray triangle = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    // The second lower scan lies wholly in the plane x = 0. Once moved by 50 it sets the upper
    // bound alone, while the first one reaches only from 0 to 1.
    const QStringList files{write("upper.obj", triangle), write("lower 1.obj", triangle),
                            write("lower 2.obj", "v 0 0 0\nv 0 0 1\nv 0 1 0\nf 1 2 3\n")};
    write("lower 2.pos", "<a><tras><t0>50</t0></tras></a>");
    const auto read = jawset::Read(files, Job::Silent());
    ASSERT_TRUE(read && read->Lower);
    // VTK gives the bounds as the least and the greatest x, then y, then z.
    const double* const box = read->Lower->GetBounds();
    EXPECT_NEAR(box[0], 0, 1e-4) << "the first one stays";
    EXPECT_NEAR(box[1], 50, 1e-4);
    EXPECT_TRUE(read->Notes.join(' ').contains("lower 2.pos"));
}

TEST(SideFiles, TellAScansPlaceTheNearestFirst) {
    const QTemporaryDir folder;
    // Writes an identity matrix with a shift along x. Cell 12 becomes "_30", the first of the last
    // row, and cells 0, 5, 10 and 15 are the ones on the diagonal.
    const auto placed = [](const QByteArray& entry, const QByteArray& name, int x) {
        QByteArray cells;
        for (int i = 0; i < 16; ++i) {
            const QByteArray cell = "_" + QByteArray::number(i / 4) + QByteArray::number(i % 4);
            cells += '<' + cell + '>' + QByteArray::number(i == 12 ? x : i % 5 == 0) + "</" + cell + '>';
        }
        return "<All><" + entry + "><FileName>" + name + "</FileName><TransformationMatrix>" + cells +
               "</TransformationMatrix></" + entry + "></All>";
    };
    // This format has three rows of four numbers with the shift at the end of each row, so x comes
    // fourth.
    const auto used = [](int x) {
        return "<Order><ActualUsedTransforms><Transformation>1 0 0 " + QByteArray::number(x) +
               " 0 1 0 0 0 0 1 0 0 0 0 1</Transformation></ActualUsedTransforms></Order>";
    };
    // Each file that comes goes before those that are there, but for the last two.
    const std::tuple<const char*, QByteArray, double> files[]{
        {"itero_export_7_v2.xml", used(2), 2},
        {"itero_export_7_v10.xml", used(10), 10},
        {"case.constructionInfo", placed("ConstructionFile", "UPPER.stl", 20), 20},
        {"case.scanInfo", placed("ScanFile", "upper.STL", 30), 30},
        {"later.scanInfo", placed("ScanFile", "lower.stl", 40), 30},
        {"odd.scanInfo", "<All><ScanFile>", 30}};
    // The files pile up in the folder, and the number in each row is the x expected after its file
    // has joined. Version 10 has to beat version 2, which a comparison as text would get wrong.
    // "later" speaks of the other jaw and "odd" breaks off, so both leave the 30 in force.
    for (const auto& [name, text, x] : files) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        file.close();
        // No scan of that name is ever written: the path alone is enough to find the files beside
        // it.
        const SidePlace place = ReadSidePlace(folder.filePath("upper.stl"));
        ASSERT_TRUE(place.Transform) << name;
        EXPECT_EQ(place.Transform->GetPosition()[0], x) << name;
    }
}
