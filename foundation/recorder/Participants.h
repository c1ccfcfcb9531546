#pragma once

#include <vector>

class ReplayParticipant;

namespace replay {

/// In the order of their registration.
std::vector<ReplayParticipant*>& Participants();

}  // namespace replay
