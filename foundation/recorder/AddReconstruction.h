#pragma once

#include <QString>

class QAbstractButton;
class QWidget;

/// The chooser that adds a reconstruction makes its buttons anew each time, so they are recognised by
/// what they add.
namespace recording {

struct GUIEvent;
struct WidgetDescriptor;

// Keys and values of a widget's automation properties.
inline constexpr char kAutomationContextKey[] = "automationContext";
inline constexpr char kAddReconstructionContext[] = "AddNewReconstruction";
inline constexpr char kAddReconstructionRoleKey[] = "addReconstructionRole";
inline constexpr char kAddReconstructionTypeKey[] = "addReconstructionType";
inline constexpr char kAddReconstructionNameKey[] = "addReconstructionName";
inline constexpr char kAddReconstructionDesignRole[] = "design";
inline constexpr char kAddReconstructionWorkflowRole[] = "workflow";

}  // namespace recording

namespace replay {

bool IsAddReconstructionRoot(const QWidget* widget);
/// "design", "workflow", or nothing for a button that plays neither role below `root`.
QString AddReconstructionSemanticRole(const QAbstractButton* button, const QWidget* root);
/// The widget is a button of that chooser, described by role and type.
bool IsAddReconstructionTarget(const recording::WidgetDescriptor& target);
/// Null with a reason when no visible button adds the same.
QWidget* ResolveAddReconstructionSemanticTarget(const recording::GUIEvent& event, QWidget* topLevel, QString& error);

}  // namespace replay
