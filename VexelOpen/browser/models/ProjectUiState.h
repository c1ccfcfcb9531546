/*
 * Bundles the row's flags into one value that a project hands to QML as its uiState property. The
 * flags change together: the property's setter compares the old and new values and signals once if
 * they differ.
 */
#pragma once

#include <QMetaType>

/// Which buttons and marks the row of a project shows.
struct ProjectUiState {
    // The members have no signals of their own, so a change reaches QML only when a whole new
    // state is set.
    Q_GADGET
    Q_PROPERTY(bool openButtonVisible MEMBER openButtonVisible)
    Q_PROPERTY(bool deleteButtonVisible MEMBER deleteButtonVisible)
    Q_PROPERTY(bool extraMenuButtonVisible MEMBER extraMenuButtonVisible)
    Q_PROPERTY(bool uploadButtonVisible MEMBER uploadButtonVisible)
    Q_PROPERTY(bool downloadButtonVisible MEMBER downloadButtonVisible)
    Q_PROPERTY(bool updateButtonVisible MEMBER updateButtonVisible)
    Q_PROPERTY(bool shareButtonVisible MEMBER shareButtonVisible)
    Q_PROPERTY(bool transferOwnershipButtonVisible MEMBER transferOwnershipButtonVisible)
    Q_PROPERTY(bool shareAsProOwnershipButtonVisible MEMBER shareAsProOwnershipButtonVisible)
    Q_PROPERTY(bool shareAsProButtonChecked MEMBER shareAsProButtonChecked)
    Q_PROPERTY(bool cloudProjectIconVisible MEMBER cloudProjectIconVisible)
    Q_PROPERTY(bool localCloudProjectIconVisible MEMBER localCloudProjectIconVisible)

public:
    // With all flags false, a row shows none of these until a state has been set.
    bool openButtonVisible = false;
    bool deleteButtonVisible = false;
    bool extraMenuButtonVisible = false;
    bool uploadButtonVisible = false;
    bool downloadButtonVisible = false;
    bool updateButtonVisible = false;  ///< the cloud's version may replace the one on this computer
    bool shareButtonVisible = false;
    bool transferOwnershipButtonVisible = false;
    bool shareAsProOwnershipButtonVisible = false;
    // Whether the button is switched on, not whether it is shown.
    bool shareAsProButtonChecked = false;
    bool cloudProjectIconVisible = false;
    bool localCloudProjectIconVisible = false;

    // The setter that QV_PROPERTY generates needs this. Being defaulted, it covers a flag added
    // later without further work.
    bool operator==(const ProjectUiState& other) const = default;
};
Q_DECLARE_METATYPE(ProjectUiState)
