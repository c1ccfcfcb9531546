#pragma once

#include <memory>

#include "VexelCAD/library/teeth/ToothPose.h"

class xMeshLabel;
class xReconstruction;

/// Before anything is made for the place that the jaw keeps.
bool IsJointDiagnosis(const xReconstruction& workflow);
/// A diagnosis of the jaw joint keeps the place where a simulation shows the lower jaw, if the user agrees: what lies
/// with the jaw follows it as copies. False when that fails.
bool AskToKeepPlace(xReconstruction& diagnosis, const teeth::ToothPose& place);

/// An object of the project that other reconstructions can take, called after the joint.
std::shared_ptr<xMeshLabel> AddJointCopy(const xMeshLabel& object, const teeth::ToothPose& moved = {});
bool IsJointCopy(const xMeshLabel& object);
