#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

class TObject3DCollection;
class TRawData;

/// What was designed for the plan.
struct DesignRecord {
    QString name;
    int type, id;
    unsigned long long hash;
    int mode;  ///< of the CAD module
};

/// What a production centre needs to make and deliver the plan: implants, pins and sleeves with their articles, and
/// what was designed, as JSON. `study`: its id in the patient lists.
QByteArray ProductionOrder(const TObject3DCollection& items, const TRawData& patient, const QString& study,
                           const QString& project, const std::vector<DesignRecord>& designs = {});
/// The same order for the maker of stacked guides, who has articles of his own for sleeves.
QByteArray OrderOfStackedGuides(const QByteArray& order);
