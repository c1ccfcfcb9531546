/*
 * Puts the tooth before the translated text of a failure and keeps its kind, while a cancel passes
 * through without a tooth.
 */
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

#include <QObject>

#include "VexelCAD/library/teeth/ToothText.h"

tl::unexpected<Failure> OfTooth(int tooth, const Failure& failure) {
    if (failure.kind == Failure::Kind::Cancelled) return Cancelled();
    const QString name = QObject::tr("Tooth %1").arg(ToothText(tooth));
    return Fail(failure.kind, (name + ": " + QObject::tr(failure.text.c_str())).toStdString());
}
