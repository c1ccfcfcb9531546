#pragma once

#include <functional>

class TMainForm;
class TObject3D;
class xDocument;

/// The plan's objects in the sandbox, and what was made there in the plan.
namespace planobjects {

/// Adds everything of the plan that isn't among them: surfaces, implants, pins, teeth and nerves, where they lie in the
/// patient; `wants`: only some. Returns how many came.
int Import(TMainForm& form, xDocument& document, const std::function<bool(const TObject3D&)>& wants = {});
/// What came from the plan and was changed there since takes its new shape and place. The user's own work on it stays.
void Follow(TMainForm& form, xDocument& document);
/// What the user hides or shows from now on is so in the plan after Give. `anew`: whatever was before doesn't count.
void BeginVisit(bool anew);
/// Surfaces of the plan get the shapes that their copies have now; what else was made becomes new ones. Returns how
/// many that were.
int Give(TMainForm& form);

}  // namespace planobjects
