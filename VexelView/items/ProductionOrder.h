#pragma once

#include <QByteArray>
#include <QString>

class TObject3DCollection;
class TRawData;

/// What a production centre needs to make and deliver the plan: implants, pins and sleeves with their articles, as
/// JSON.
QByteArray ProductionOrder(const TObject3DCollection& items, const TRawData& patient, const QString& project);
