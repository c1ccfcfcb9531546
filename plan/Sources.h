#pragma once

#include <QString>
#include <QStringList>
#include <array>
#include <functional>
#include <vector>

namespace plan {

/// What a design takes from an item of the plan. Of implants and pins the shape is their size.
enum Use : unsigned {
    Place = 1,
    Shape = 2,
    Sleeve = 4,
    Lean = 8,     ///< the axis of the abutment
    Needed = 16,  ///< without the item the design isn't right any more
    ForGuide = Place | Shape | Sleeve | Needed
};

/// Values, so that what is moved back is as it was.
struct Seen {
    std::vector<double> directions, lengths;  ///< of length 1, and in mm
    QString mesh;                             ///< its sum; older projects don't tell it

    bool IsLike(const Seen& now) const;
};

struct Item {
    QString id, name;
    bool isSurface = false;
    bool isElsewhere = false;  ///< in the other jaw
    std::function<Seen(unsigned uses)> see;
};

struct Source {
    QString id, name;
    bool isSurface = false;
    unsigned uses = 0;  ///< 0: left out, and known to be
    Seen seen;
};

/// What a design was made of, as it was then.
struct Sources {
    std::vector<Source> of;
    bool all = false;                        ///< it is for every implant and pin, so that new ones count, too
    std::array<double, 16> planTransform{};  ///< how the plan lay, row by row; zeros in older projects

    bool IsEmpty() const { return of.empty() && !all; }
    /// As projects keep it. Programs that know guides alone can read those of guides.
    QString ToText() const;
    static Sources FromText(const QString& text);
};

/// What the design doesn't fit any more, by name; empty: it is up to date. A surface that was taken away leaves the
/// design as good as it was, unless another one has its name.
QStringList Changes(const Sources& made, const std::vector<Item>& now);

}  // namespace plan
