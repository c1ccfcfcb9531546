/*
 * Lists the living participants in order of construction, without owning them.
 */
#include "foundation/recorder/ReplayParticipant.h"

#include "foundation/recorder/Participants.h"

// Created on first use, so that participants with static storage can register during start-up.
std::vector<ReplayParticipant*>& replay::Participants() {
    static std::vector<ReplayParticipant*> participants;
    return participants;
}

ReplayParticipant::ReplayParticipant() {
    replay::Participants().push_back(this);
}

ReplayParticipant::~ReplayParticipant() {
    std::erase(replay::Participants(), this);
}
