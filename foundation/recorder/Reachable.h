#pragma once

#include <QString>

struct ReplayTarget;
namespace recording {
struct GUIEvent;
}

namespace replay {

/// A hand-written entry names its widget alone, and means no other. This brings it into view. False with
/// a reason while a user couldn't press it: it is disabled, or something covers it.
bool MakeReachable(const recording::GUIEvent& event, ReplayTarget& target, QString& error);

}  // namespace replay
