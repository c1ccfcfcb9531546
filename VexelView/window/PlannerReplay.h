#pragma once

#include "foundation/recorder/ReplayParticipant.h"

class TMainForm;

/// A planning window during replays.
class PlannerReplay : public ReplayParticipant {
public:
    explicit PlannerReplay(TMainForm& window) : m_window(window) {}

    QWidget* MainWindow() override;
    /// Nerves, pins and implants, in millimetres.
    std::optional<int> SaveObjects(const QString& folder) override;

private:
    TMainForm& m_window;
};
