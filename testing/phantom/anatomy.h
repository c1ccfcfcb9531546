#pragma once

#include <memory>

#include "testing/phantom/curve.h"
#include "testing/phantom/head.h"
#include "testing/phantom/tooth.h"

namespace phantom {

/// A value from 0 to 1 that depends on nothing but its arguments.
double Random(unsigned seed, int n);

/// The head as signed distances, in patient coordinates. Everything else is taken from here.
class Anatomy {
public:
    explicit Anatomy(const HeadOptions& options);

    using Teeth = std::vector<const ToothShape*>;
    /// The teeth that can matter within `reach` of a point.
    Teeth Near(Vec p, double reach) const;

    double LowerBone(Vec p) const;
    double UpperBone(Vec p) const;  ///< the upper jaw with the skull; without its sinuses
    double Spine(Vec p) const;
    double Canal(Vec p) const;
    double Sinus(Vec p) const;
    double Airway(Vec p) const;  ///< nose and throat
    double Skin(Vec p) const;
    double Gum(Jaw jaw, Vec p, const Teeth& near) const;
    /// Distance to the jaw's teeth, or `otherwise` if that is less.
    double ToTeeth(Jaw jaw, Vec p, const Teeth& near, double otherwise) const;
    double Implants(Vec p) const;
    double ScanBodies(Jaw jaw, Vec p) const;
    double Markers(Vec p) const;

    /// How far below the crest of its ridge a point is, and where along the arch.
    struct Depth {
        double below, along, out;
    };
    Depth BelowCrest(Jaw jaw, Vec p) const;

    const HeadOptions& Options() const { return m_options; }
    const std::vector<ToothShape>& AllTeeth() const { return m_teeth; }
    const phantom::Truth& Truth() const { return m_truth; }
    const ToothShape* Find(int fdi) const;
    /// The whole tooth that belongs there, whether it is there or not; null for a wrong number.
    const ToothShape* FindPlace(int fdi) const;

private:
    struct Ridge {
        double crest = 0, half = 0, out = 0, lean = 0;
    };
    static constexpr int kRidge = 80;  // mm to each side
    struct Arch {
        const Curve& curve;
        std::array<Ridge, 2 * kRidge + 1> ridges;  ///< one a millimetre, from right to left

        Ridge At(double along, bool left) const;
    };

    /// What is `usual` in the sample patient, and from `least` to `least + range` where patients vary.
    double Varied(double usual, double least, double range, int n) const {
        return m_options.varied ? least + range * Random(m_options.seed, n) : usual;
    }
    ToothShape ToothAt(int fdi, double along) const;
    void PlaceTeeth();
    void ShapeRidges();
    void PlaceCanals();
    void PlaceImplants();
    void Measure();
    Point Crest(Jaw jaw, const ToothShape& place) const;  ///< where a tooth's axis leaves the bone
    const Arch& Of(Jaw jaw) const { return jaw == Jaw::Upper ? m_upper : m_lower; }
    double Alveolus(Jaw jaw, Vec p) const;  ///< the ridge that holds the roots
    double Mandible(Vec p) const;
    double Palate(Vec p) const;

    HeadOptions m_options;
    Arch m_upper, m_lower;
    Curve m_base;                               ///< of the lower jaw's body and ramus
    std::vector<ToothShape> m_teeth, m_places;  ///< those that are there, and where all 32 would be
    phantom::Truth m_truth;
};

/// The neighbouring place towards the midline, or across it.
int Mesial(int fdi);

}  // namespace phantom
