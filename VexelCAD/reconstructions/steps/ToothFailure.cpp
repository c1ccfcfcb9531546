#include "VexelCAD/reconstructions/steps/ToothFailure.h"

#include <QObject>

#include "VexelCAD/library/teeth/ToothText.h"

std::string ToothName(int tooth) {
    return QObject::tr("Tooth %1").arg(ToothText(tooth)).toStdString();
}

tl::unexpected<Failure> OfTooth(int tooth, const Failure& failure) {
    if (failure.kind == Failure::Kind::Cancelled) return Cancelled();
    return Fail(failure.kind, ToothName(tooth) + ": " + QObject::tr(failure.text.c_str()).toStdString());
}
