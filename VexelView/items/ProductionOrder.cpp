/*
 * Turns the items of a plan into the JSON text of an order, and can rewrite that text for a second
 * recipient. ProductionOrder walks the items once, sorts them into implants and pins through the
 * small builders, counts their sleeves by article on the way, then adds project, patient, user and
 * designs. OrderOfStackedGuides works on the finished text and not on the items, so it relies on
 * the keys the builders write: a key renamed there must be renamed here too.
 */
#include "VexelView/items/ProductionOrder.h"

#include <map>
#include <nlohmann/json.hpp>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/cloud/OrderIds.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/study/ReadableName.h"

using Json = nlohmann::json;

// Six significant digits as text: 3.75 stays "3.75", and a float 4.1, which widens to about
// 4.0999999, still reads "4.1".
static std::string Size(double mm) {
    return QString::number(mm, 'g', 6).toStdString();
}

/// Both kinds of sleeve have these.
static Json Sleeve(const TSleeveInfo& sleeve) {
    return {{"name", sleeve.name},
            {"model", sleeve.model},
            {"selling_code", sleeve.sellingCode},
            {"d_internal", double(sleeve.dInternal)},
            {"d_external", double(sleeve.dExternal)}};
}

static Json Implant(const TImplant& implant) {
    const TImplantInfo& info = implant.GetImplantInfo();
    const TAbutmentInfo abutment = implant.GetAbutmentInfo();
    Json entry{
        {"position", implant.GetName().toStdString()},
        {"producer", info.manufacturerName},
        {"model", info.modelName},
        {"name", info.entryName},
        {"diameter", Size(info.diameter)},
        {"length", Size(info.length)},
        {"notes", implant.GetNote().toStdString()},
        {"selling_code", info.sellingCode},
        {"abutment", {{"model", abutment.modelName}, {"name", abutment.name}, {"selling_code", abutment.sellingCode}}}};
    // An empty sleeve name means that there is no sleeve. The key must then be left out
    // altogether, as OrderOfStackedGuides asks with contains() and would take an empty object for
    // a sleeve.
    if (implant.SleeveInfo().name.empty()) return entry;
    entry["sleeve"] = Sleeve(implant.SleeveInfo());
    entry["sleeve"]["drill_length"] = implant.GetDrillLengthMM();
    entry["sleeve"]["offset"] = double(implant.SleeveInfo().distanceFromImplant);
    return entry;
}

static Json Pin(const TPin& pin) {
    Json entry{{"position", pin.GetName().toStdString()},
               {"producer", pin.GetPinInfo().manufacturer},
               {"model", pin.GetPinInfo().model}};
    if (!pin.SleeveInfo().name.empty()) entry["sleeve"] = Sleeve(pin.SleeveInfo());
    return entry;
}

/// Names the order at the portal. Files that are in no list have no study.
static QString OrderId(const QString& study, const QString& project, const TRawData& patient) {
    if (study.isEmpty()) return {};
    return OrderIds::OfProject(study, OrderIds::CaseOf(project, ReadableName(patient.PatientName)));
}

QByteArray ProductionOrder(const TObject3DCollection& items, const TRawData& patient, const QString& study,
                           const QString& project, const std::vector<DesignRecord>& designs) {
    Json implants = Json::array(), pins = Json::array();
    std::map<std::string, int> sleeves;
    for (const TObject3D* const item : items.AllItems()) {
        // An implant is a TPin as well, so the first cast lets both kinds through and drops other
        // objects; the second tells which of the two it is. Deleted items can still be in the
        // collection and are passed over here.
        const auto* const pin = dynamic_cast<const TPin*>(item);
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (!pin || pin->IsDeleted() || (implant && implant->GetType() != _IMPLANT_OBJECT)) continue;
        // Counted by selling code, so two sleeves of one article become a single entry with the
        // number 2.
        if (!pin->SleeveInfo().name.empty()) ++sleeves[pin->SleeveInfo().sellingCode];
        implant ? implants.push_back(Implant(*implant)) : pins.push_back(Pin(*pin));
    }
    sleeves["VKO00986"] = 1;  // comes with every order
    // Without a study the id is empty. orderUID then stays empty too, as the hash of an empty text
    // would be the same for all such orders.
    const QString id = OrderId(study, project, patient);
    Json order{{"project",
                {{"name", project.toStdString()},
                 {"zazadazId", id.toStdString()},
                 {"orderUID", id.isEmpty() ? std::string() : OrderIds::Hash(id).toStdString()},
                 {"patient",
                  {{"id", patient.PatientId.toStdString()},
                   {"name", patient.PatientName.toStdString()},
                   {"birthDate", patient.PatientDob.toStdString()}}},
                 {"implants", implants},
                 {"pins", pins},
                 {"sleeve_list", sleeves}}}};
    if (const auto user = ProductionOrders::installed().user())
        order["project"]["user"] = {
            {"email", user->email.toStdString()}, {"customerName", user->name.toStdString()}, {"id", user->id}};
    // The first push_back turns the missing value into an array, so without designs the key is
    // absent, whereas "implants" and "pins" are there even when empty.
    for (const DesignRecord& design : designs)
        order["project"]["cad_reconstructions"].push_back({{"cad_reconstruction",
                                                            {{"name", design.name.toStdString()},
                                                             {"type", design.type},
                                                             {"id", design.id},
                                                             {"hash", design.hash},
                                                             {"mode", design.mode}}}});
    // By default dump() throws on bytes that aren't valid UTF-8, so one odd name would stop the
    // order. With `replace` they become U+FFFD.
    return QByteArray::fromStdString(order.dump(1, '\t', false, Json::error_handler_t::replace));
}

QByteArray OrderOfStackedGuides(const QByteArray& order) {
    // parse() throws on text that isn't JSON, so this expects what ProductionOrder returned.
    Json all = Json::parse(order.toStdString());
    Json& project = all["project"];
    project["id"] = project["name"];
    // One of the keys ends with a blank.
    for (const auto& [items, article, flag] :
         {std::tuple("implants", "abutment_sleeve", "IsSleeveLess "), {"pins", "fixation_sleeve", "IsSleeveLess"}}) {
        for (Json& item : project[items]) {
            if (!item.contains("sleeve")) continue;
            Json& sleeve = item["sleeve"];
            // The maker's article replaces the code from the catalogue. The name stays, as the
            // flag is taken from it: "Sleeveless 4.2" and "SLEEVELESS" both give true.
            sleeve["selling_code"] = article;
            sleeve[flag] =
                QString::fromStdString(sleeve["name"].get<std::string>()).contains("sleeveless", Qt::CaseInsensitive);
        }
    }
    return QByteArray::fromStdString(all.dump(1, '\t', false, Json::error_handler_t::replace));
}
