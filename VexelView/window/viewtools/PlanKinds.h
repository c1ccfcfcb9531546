#pragma once

#include <QList>
#include <vector>

class TObject3D;
class TObject3DCollection;

/// A kind of object in the plan, which the 3-D view shows, hides and fades all at once.
struct PlanKind {
    const char *Name, *Icon, *Hint;
    QList<TObject3D*> (*Find)(const TObject3DCollection& plan);
    bool (*IsShown)(const TObject3D& item);
    void (*Show)(TObject3D& item, bool on);
    void (*Fade)(TObject3D& item, int percent);  ///< 100: solid

    static const std::vector<PlanKind>& All();
};
