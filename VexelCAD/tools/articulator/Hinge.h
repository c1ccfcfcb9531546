#pragma once

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/library/articulator/Excursion.h"
#include "foundation/Job.h"

/// An articulator with the patient's jaws in it: its lower member moves as its guides, its incisal table and the teeth
/// let it.
class Hinge {
public:
    /// Scans where they lie in the patient. Either may be null: then nothing but the articulator itself stops the jaw.
    Hinge(const xArticulatorLibrary& articulator, std::shared_ptr<xPolyData> lowerJaw,
          std::shared_ptr<xPolyData> upperJaw);

    /// Settings have changed; other inserts may guide the condyles.
    void Set(const xArticulatorLibrary& articulator);
    const xArticulatorLibrary& Get() const { return m_articulator; }
    /// Whether teeth may pass through each other.
    void IgnoreTeeth(bool ignore) { m_ignoresTeeth = ignore; }

    /// Where a movement begins: 0, or minus the side shift.
    double GetRest(articulator::TMovementMode mode) const;
    /// The lower member's place, in the articulator's frame. At rest, with the needle as it was, the bite is that of
    /// the scans.
    teeth::ToothPose Move(articulator::TMovementMode mode, double amount);
    /// The same for the lower jaw: from where it lies in the patient.
    teeth::ToothPose InPatient(const teeth::ToothPose& lower) const;

private:
    bool IsNeedleInTable(const teeth::ToothPose& lower) const;
    bool Collides(const teeth::ToothPose& lower) const;

    xArticulatorLibrary m_articulator;
    articulator::Joints m_joints;
    const std::shared_ptr<xPolyData> m_lowerJaw, m_upperJaw;
    bool m_ignoresTeeth = false;
    double m_opening = 0;  ///< at the last place
};
