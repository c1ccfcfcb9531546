#pragma once

#include <QMetaType>

/// Which buttons and marks the row of a project shows.
struct ProjectUiState {
    Q_GADGET
    Q_PROPERTY(bool openButtonVisible MEMBER openButtonVisible)
    Q_PROPERTY(bool deleteButtonVisible MEMBER deleteButtonVisible)
    Q_PROPERTY(bool extraMenuButtonVisible MEMBER extraMenuButtonVisible)
    Q_PROPERTY(bool localProjectIconVisible MEMBER localProjectIconVisible)

public:
    bool openButtonVisible = false;
    bool deleteButtonVisible = false;
    bool extraMenuButtonVisible = false;
    bool localProjectIconVisible = false;

    bool operator==(const ProjectUiState& other) const = default;
};
Q_DECLARE_METATYPE(ProjectUiState)

/// Of a project that lies only on this computer.
inline ProjectUiState getLocalProjectUiState() {
    return {true, true, true, true};
}
