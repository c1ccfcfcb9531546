#pragma once

#include <QString>
#include <vector>

struct WorkflowEntry;

/// One of the ways to a design: a workflow.
struct ReconstructionWay {
    const WorkflowEntry* entry;
    QString key;               ///< in settings
    QString name;              ///< among the ways of its design
    QString title;             ///< by itself
    QString picture;           ///< see DesignPicture
    int material = -1;         ///< the number by which catalogues allow it for a material; -1: it is made of none
    bool fromLibrary = false;  ///< it takes the shapes of its teeth from a library
    bool waxupOfEachJaw = false;
    bool fromDentures = false;    ///< that the patient wears
    std::vector<int> teeth = {};  ///< it always has these; empty: the user chooses them
    bool bothJaws = false;        ///< it needs their scans, wherever its teeth are
};

/// What users choose first when they begin something, such as "Crown & Bridge".
struct ReconstructionDesign {
    QString key, name, picture;
    QString about;               ///< in rich text
    bool needsTeeth = false;     ///< the user has to choose those that get something
    bool forImplants = false;    ///< and the plan's implants tell them
    bool needsPictures = false;  ///< of the patient, from the front and from a side
    bool fromProject = false;    ///< it begins with nothing, and its first step takes what the project has
    std::vector<ReconstructionWay> ways;
};

/// Those that registered workflows lead to. A workflow that nothing is known of here is a design by itself.
std::vector<ReconstructionDesign> GetReconstructionDesigns();
