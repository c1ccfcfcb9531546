/*
 * Keeps two lists of optimiser runs behind one mutex: those recorded while recording is on, and
 * those loaded to stand in for new runs during a replay. A lookup compares signatures and hands
 * out each loaded entry at most once; on a miss the caller has to compute the result itself.
 * Entries must be loaded before they can be replayed, and ending a replay drops them.
 */
#include "VexelCAD/library/optimise/CmaesReplay.h"

#include <QDebug>
#include <QJsonArray>
#include <algorithm>
#include <cmath>
#include <mutex>

#include "VexelCAD/library/optimise/xCmaesOptimizer.h"

namespace xReg2D3D {
namespace {

std::mutex sCmaesRecordingMutex;  // guards all of these
QJsonArray sRecordedResults, sReplayResults;
std::vector<bool> sReplayResultsConsumed;
bool sRecording = false, sReplaying = false;
int sReplayResultIndex = 0;

// The caller holds the mutex. Must follow every change of sReplayResults, because the flags are
// indexed by entry and need the same length.
void StartOver() {
    sReplayResultIndex = 0;
    sReplayResultsConsumed.assign(sReplayResults.size(), false);
}

bool JsonObjectsMatch(const QJsonObject& a, const QJsonObject& b);

bool JsonValuesMatch(const QJsonValue& a, const QJsonValue& b) {
    if (a.isDouble() && b.isDouble()) {
        const double x = a.toDouble(), y = b.toDouble();
        // Relative for large numbers, absolute below 1: 2 and 2 + 1e-12 match, and a million may
        // differ by 0.001.
        return std::abs(x - y) <= 1e-9 * std::max({1.0, std::abs(x), std::abs(y)});
    }
    if (a.isArray() && b.isArray()) {
        const QJsonArray x = a.toArray(), y = b.toArray();
        return std::equal(x.begin(), x.end(), y.begin(), y.end(), JsonValuesMatch);
    }
    if (a.isObject() && b.isObject()) return JsonObjectsMatch(a.toObject(), b.toObject());
    return a == b;
}

bool JsonObjectsMatch(const QJsonObject& a, const QJsonObject& b) {
    // With equal sizes, finding each key of a in b also rules out extra keys in b.
    if (a.size() != b.size()) return false;
    for (auto it = a.begin(); it != a.end(); ++it)
        if (!b.contains(it.key()) || !JsonValuesMatch(it.value(), b[it.key()])) return false;
    return true;
}

bool ReplayEntryMatches(const QJsonObject& entry, const QJsonObject& signature, int dims) {
    return JsonObjectsMatch(entry["signature"].toObject(), signature) && entry["result"].toArray().size() == dims;
}

}  // namespace

std::optional<std::vector<double>> replay::TryReplayCmaesResult(const QJsonObject& signature, int dims) {
    const std::lock_guard lock(sCmaesRecordingMutex);
    if (!sReplaying || sReplayResults.isEmpty()) return std::nullopt;
    // Counts lookups, hit or miss, so it is the entry's position if runs come in recorded order.
    const int expected = sReplayResultIndex++, count = sReplayResults.size();
    const auto fits = [&](int i) {
        return !sReplayResultsConsumed[i] && ReplayEntryMatches(sReplayResults[i].toObject(), signature, dims);
    };
    // The expected entry goes first, so that runs with equal signatures get their own results back
    // when the order is kept. Otherwise the first free match wins.
    int found = expected < count && fits(expected) ? expected : 0;
    while (found < count && !fits(found)) ++found;
    if (found == count) {
        qWarning() << "QEventLogger CMAES replay missing matching recorded result" << expected;
        return std::nullopt;
    }
    sReplayResultsConsumed[found] = true;
    std::vector<double> result;
    for (const QJsonValue& value : sReplayResults[found].toObject()["result"].toArray())
        result.push_back(value.toDouble());
    return result;
}

void replay::RecordCmaesResult(const QJsonObject& signature, const std::vector<double>& result) {
    const std::lock_guard lock(sCmaesRecordingMutex);
    if (!sRecording) return;
    QJsonArray values;
    for (const double value : result) values.append(value);
    sRecordedResults.append(QJsonObject{{"signature", signature}, {"result", values}});
}

void xCmaesOptimizer::BeginRecording() {
    const std::lock_guard lock(sCmaesRecordingMutex);
    // Only a new recording clears the old one; the results can still be fetched after recording
    // has ended.
    sRecordedResults = {};
    sRecording = true;
}

void xCmaesOptimizer::EndRecording() {
    const std::lock_guard lock(sCmaesRecordingMutex);
    sRecording = false;
}

QJsonArray xCmaesOptimizer::SaveRecordingResults() {
    const std::lock_guard lock(sCmaesRecordingMutex);
    return sRecordedResults;
}

void xCmaesOptimizer::LoadReplayResults(const QJsonArray& entries) {
    const std::lock_guard lock(sCmaesRecordingMutex);
    sReplayResults = entries;
    StartOver();
}

void xCmaesOptimizer::BeginReplay() {
    const std::lock_guard lock(sCmaesRecordingMutex);
    StartOver();
    sReplaying = true;
}

void xCmaesOptimizer::EndReplay() {
    const std::lock_guard lock(sCmaesRecordingMutex);
    sReplaying = false;
    sReplayResults = {};
    StartOver();
}

}  // namespace xReg2D3D
