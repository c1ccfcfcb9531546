#pragma once

#include <QString>
#include <functional>
#include <vector>

class TMainForm;
class xDocument;
class xVisualObject;

/// What the sandbox works on: the project's own objects.
namespace sandboxobjects {

using Suits = std::function<bool(const xVisualObject&)>;
/// Kinds that stand for one tooth: joined with its root, separated from the others, a crown, of the plan.
constexpr int SingleTeeth[]{109, 46, 95, 102};
/// Surfaces, or whatever else suits. Those that are shown come first.
std::vector<xVisualObject*> Find(const Suits& suits = {});
bool IsMesh(const xVisualObject& object);
/// Neither what the plan places in the bone nor the spaces of pieces that were cut out.
bool CanBeCut(const xVisualObject& object);
bool IsClosedBody(const xVisualObject& object);
/// What there is to say when none is.
QString NothingClosed();
/// Those to be edited as volumes. The user also says how fine these are to be.
std::vector<int> ChooseBodies(TMainForm& form);
/// 1 is the usual one.
double GetResolution();

/// The user chooses so many of them. Empty when he cancels, or after he was told that there aren't enough.
std::vector<int> Choose(const QString& title, std::size_t count, TMainForm& form);

/// Copies of what other workflows made, which stays as it is there.
void ImportDesigns(TMainForm& form, xDocument& document);

/// "Bar 1", or with the number after the largest one that an object of that name has.
QString NextName(const QString& name);

}  // namespace sandboxobjects
