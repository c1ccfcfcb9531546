#pragma once

#include <QString>

class TImageList;
class TMainForm;

/// The pictures of a report stay while the plan goes on. So each keeps how everything stood when it was taken.
namespace pictureage {

/// Where the plan's bodies are now, which of them are seen, and what tells the CT from a turned one.
QString Describe(const TMainForm& form);
/// Takes what is outdated anew: the outlines over slices, and panoramas of the same curve. The others tell what has
/// changed. False: all are as they were.
bool Follow(const TMainForm& form, TImageList& images);

}  // namespace pictureage
