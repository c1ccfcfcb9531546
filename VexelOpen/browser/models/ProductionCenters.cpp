/*
 * Reads names of production centers and colours of order statuses from a JSON file, and replaces
 * that file with a newer answer of the server. The structs name the fields that ssc::FromJson
 * takes from the text. Read flattens centers, workflows and statuses into two maps, while Store
 * only checks the answer with the same Parse.
 */
#include "VexelOpen/browser/models/ProductionCenters.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>

#include "cloud/json.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/folders.h"

namespace {

struct OrderStatus {
    qint64 id = 0;
    QString jsonData;  ///< an object as text
    static void Fields(auto&& field) {
        field("id", &OrderStatus::id);
        field("jsonData", &OrderStatus::jsonData);
    }
};
struct OrderWorkflow {
    QList<OrderStatus> statuses;
    static void Fields(auto&& field) { field("statuses", &OrderWorkflow::statuses); }
};
struct Center {
    int id = 0;
    QString displayString;
    QList<OrderWorkflow> workflows;
    static void Fields(auto&& field) {
        field("id", &Center::id);
        field("displayString", &Center::displayString);
        field("workflows", &Center::workflows);
    }
};

QString FileName() {
    return QString::fromStdString(getCADAssetDir()) + "/productionCenterMaterials.json";
}

QList<Center> Parse(const QByteArray& text) {
    QList<Center> centers;
    // Text that isn't a JSON array gives an empty list, which Read and Store both take as no
    // centers.
    ssc::FromJson(QJsonDocument::fromJson(text).array(), centers);
    return centers;
}

}  // namespace

ProductionCenters ProductionCenters::Read() {
    ProductionCenters known;
    QFile file(FileName());
    if (!file.open(QIODevice::ReadOnly)) return known;
    for (const Center& center : Parse(file.readAll())) {
        if (!known.m_names.contains(center.id)) known.m_names[center.id] = center.displayString;
        for (const OrderWorkflow& workflow : center.workflows)
            for (const OrderStatus& status : workflow.statuses) {
                // The colour lies one level deeper: jsonData is a string that holds JSON itself
                // and has to be parsed separately.
                const QJsonObject look = QJsonDocument::fromJson(status.jsonData.toUtf8()).object();
                if (!known.m_colors.contains(status.id)) known.m_colors[status.id] = QColor(look["color"].toString());
            }
    }
    return known;
}

Status ProductionCenters::Store(const QByteArray& answer) {
    // Keeps the present file when the answer is unreadable or an empty array.
    if (Parse(answer).isEmpty()) return {};
    QDir().mkpath(QFileInfo(FileName()).path());
    // The answer is written as it came, not rebuilt from the structs, so fields that aren't read
    // here stay in the file.
    return WriteFile(FileName(), {answer.constData(), static_cast<std::size_t>(answer.size())});
}
