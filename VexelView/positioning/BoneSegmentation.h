#pragma once

#include <vector>

#include "VexelView/positioning/Surface.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;

/// Project files and settings hold these numbers.
enum class TActiveJaw { Mandible = 0, Maxilla = 1 };

namespace positioning {

/// A place on the dental curve near which bone is needed, and the teeth (10 x quadrant + number) that need it.
struct BoneLandmark {
    std::vector<int> teeth;
    ml::vec3f point;
};

struct BoneAndTeeth {
    Surface bone;   ///< closed
    Surface teeth;  ///< with their roots; empty when they aren't known apart from the bone
};

/// Finds the surfaces of one jaw in a CT volume. Called on the thread that positions the implants.
class BoneSegmentation {
public:
    virtual ~BoneSegmentation() = default;
    virtual Result<BoneAndTeeth> Segment(const std::vector<BoneLandmark>& landmarks, TActiveJaw jaw, Job& job) = 0;
};

/// Takes all that is denser than a threshold around the landmarks for bone, with the marrow that it encloses.
class ThresholdSegmentation : public BoneSegmentation {
public:
    /// The volume's origin and spacing are those of all other surfaces, in mm. It must not change meanwhile.
    ThresholdSegmentation(vtkImageData* volume, double threshold) : m_volume(volume), m_threshold(threshold) {}
    Result<BoneAndTeeth> Segment(const std::vector<BoneLandmark>& landmarks, TActiveJaw jaw, Job& job) override;

private:
    vtkImageData* m_volume;
    double m_threshold;
};

}  // namespace positioning
