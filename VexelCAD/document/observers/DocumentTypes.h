#pragma once

#include <array>
#include <variant>

#include "VexelCAD/document/observers/ViewEvent.h"

class xView;

/// The numbers that the CAD document shares with its views and tools. Those that project files hold keep their value.

enum class TViewMode : int {
    View3D = 0,
    Sagittal = 1,
    Coronal = 2,
    Axial = 3,
    Tangent = 4,
    DentalCurve = 5,
    Registration3D = 7,
    RegistrationResult3D = 9,
    SmileDesign = 16,
    Sectional = 19,
};

/// The layers of a view, drawn one over the other. Its own marks lie on top.
enum class TRenderingLayer : int { Scene = 0, Overlay = 1, SmileDesign = 2, SmileDesignOverlay = 3, Marks = 4 };
enum class TRenderQuality : int { Low = 0, High = 1 };
/// A view, all views of a mode, or (empty, or a null view) all views.
using TViewTarget = std::variant<std::monostate, xView*, TViewMode>;

enum class TVisualObjectEvent : int { Changed = 0, Added = 1, Removed = 2 };
enum class TVisualObjectProperty : int {
    Name = 0,
    Color = 1,
    Visibility = 2,
    Opacity = 3,
    Locked = 4,
    ComputeContacts = 5,
    Representation = 7,
    Maxilla = 8,
    Mesh = 9,
    CurvatureRendering = 10,
    Matched = 12,
    Glossy = 13,
    TextureColor = 14,
    Diffuse = 15,
};

enum class TProjectState : int {
    Clean = 0,
    Changed = 1,
    Changing = 2,
    Stored = 3,  ///< written to disk, but the planning project that holds it isn't yet
};
enum class TProjectSavingState : int { eBEGIN = 0, eEND = 1 };

enum class TDatasetEvent : int { Appended = 0, Removing = 1, Replacing = 2, Replaced = 3, ActiveLayer = 4 };
/// Choices of the toolbar that shows and hides the jaws' teeth.
enum class TShowMaxillaryMandibularTeeth : int {};
enum class TShowMaxillaryMandibularElement : int {};

/// What happened to the history, and what a step asks to be drawn after it was undone or redone.
enum class TUndoManager : int { Changed = 0, Undo = 1, Redo = 2 };
enum class TUndoEvent : int { None = 0, Repaint = 1, Refresh = 2 };

/// A tool's number; None when a layer has no tool. The tools name their own.
enum class TTool : int { None = 0 };
enum class TToolLayer : int { Default = 0, Second = 1, Third = 2, Top = 3 };
struct TToolLayers {
    static constexpr std::array sLayers{TToolLayer::Default, TToolLayer::Second, TToolLayer::Third, TToolLayer::Top};
};
enum class TFreeformTools : short {};
enum class TProgressBarEvent : int { Start = 0, End = 1 };

/// The arrangement of the views, the planner's page type, and the way contacts are coloured, as numbers of their
/// owners.
enum class TViewLayout : int {};
enum TLayoutType : int;
enum class TComputeContactsMode : int {};
enum class FreeformToolType : int {};
