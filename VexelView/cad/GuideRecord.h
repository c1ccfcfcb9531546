#pragma once

#include <QString>

class xInputMode;

/// Keeps with the design what the guide in it was made for, see guideplan::Describe.
namespace guiderecord {

QString Get(const xInputMode& input);
/// An empty text when there is no guide any more.
void Set(xInputMode& input, const QString& plan);
/// Lets projects be read that hold one.
void Register();

}  // namespace guiderecord
