/*
 * Builds the generic library: LayJaw sets the 16 teeth of a jaw on an arch and adds their poses,
 * first above, then below, and Write stores poses and shapes in the folder. The program returns 2
 * on wrong arguments and 1 when writing fails.
 */
#include <QDebug>

#include "VexelCAD/io/teeth/xTeethLibrary.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace {

using ml::vec3d;

/// All teeth of one jaw on a mean arch, with the tips of their cusps in the plane where the jaws meet.
void LayJaw(bool upper, xTeethLibrary& library) {
    std::vector<teeth::RowTooth> row;
    std::vector<double> tops;
    for (const int order : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}) {
        const int number = teeth::NumberOf(order + (upper ? 0 : 16));
        const auto tooth = *teeth::FindGenericTooth(number);
        row.push_back({number, {}, std::make_shared<teeth::ToothHull>(tooth->crown.get())});
        tops.push_back(tooth->landmarks.cusps.front().z);
    }
    const double width = upper ? 28 : 26, depth = upper ? 50 : 47;
    std::vector<vec3d> curve;
    // The front is at t = 0; for the upper jaw the ends lie near x = -33.6 and 33.6. The power
    // needs the absolute value, as a negative base would give NaN.
    for (double t = -1.2; t <= 1.2; t += .02) curve.push_back({width * t, depth * std::pow(std::abs(t), 2.4), 0});
    const vec3d up{0, 0, upper ? -1. : 1.};
    teeth::LayAlongArch(row, curve, up, {});
    // Needs the poses from LayAlongArch: a cusp 7 above its origin moves by 7 against the up
    // direction, which brings it to height 0.
    for (std::size_t i = 0; i < row.size(); ++i) row[i].pose = row[i].pose.Moved(up * -tops[i]);
    teeth::CloseContacts(row);
    for (const teeth::RowTooth& tooth : row) library.teeth.push_back({tooth.number, tooth.pose});
}

}  // namespace

/// Writes the generic teeth library into the folder named.
int main(int count, char** arguments) {
    if (count != 2) {
        qCritical("usage: generic_teeth FOLDER");
        return 2;
    }
    ml::alg::parallel_for(
        32, [](long i) { (void)teeth::FindGenericTooth(teeth::NumberOf(static_cast<int>(i))); }, 1);
    xTeethLibrary library;
    library.name = "QV Generic JP-1";
    library.guid = "5b0f6a0e-6f0c-4f6e-9f57-3a2f6c1d7e11";
    for (const bool upper : {true, false}) LayJaw(upper, library);
    const Status written = library.Write(QString::fromLocal8Bit(arguments[1]), &teeth::FindGenericTooth);
    if (written) return 0;
    qCritical("%s", written.error().text.c_str());
    return 1;
}
