/*
 * Makes up a catalogue of generic implants, abutments, sleeves, analogs and pins from size tables,
 * then writes it to a folder with one STL file per item. The constructor only creates records:
 * Fill gives each its ids and queues a closure that can build its mesh. Write runs the queued
 * closures in parallel, stores the meshes, copies their hashes and bounding boxes back into the
 * records and saves catalogue.json last. Records find their mesh again through stlDataId. Later
 * Add methods link to ids that earlier ones left behind, so their order matters.
 */
#include "stllib/generator/CatalogueWriter.h"

#include <QDir>
#include <QUuid>
#include <unordered_map>

#include "stllib/catalogue/serializeCatalogue.h"
#include "stllib/collection/ParallelFor.h"
#include "stllib/generator/sizes.h"
#include "stllib/store/files.h"
#include "stllib/store/identity.h"
#include "stllib/store/merge.h"

namespace generic {

using namespace ssc::stlapi;

namespace {

constexpr Id kMaker = 1;
const QString kMakerName = QStringLiteral("Generic");
constexpr int kTitanium = 0xb9bec6, kGold = 0xd8b460, kSteel = 0xa9b7c4, kPlastic = 0xe8e4da;

/// Plans place an abutment by the depth to which it reaches into the implant, counted from its mesh's zero.
Mesh Raised(Mesh mesh, double by) {
    for (stllib::StlTriangle& triangle : mesh)
        for (stllib::StlPoint& point : triangle) point[2] += static_cast<float>(by);
    return mesh;
}

/// "4.0", "11.5".
QString Size(double value) {
    return QString::number(value, 'f', 1);
}
/// "4.0x10", "4.0x11.5".
QString Sizes(double diameter, double length) {
    // The length goes through number() without a format, which drops a trailing zero: 10 gives
    // "10", while the diameter 4 gives "4.0".
    return Size(diameter) + 'x' + QString::number(length);
}
/// "P15x16".
QString PinSleeve(const PinSize& pin, double length) {
    return pin.sleeve + ('x' + QString::number(length));
}
// Sleeves store this form as original_name and pins as sleeveString, so both have to be built here
// for the two to match.
QString Reference(const QString& name) {
    return kMakerName + QStringLiteral("__") + name;
}

}  // namespace

CatalogueWriter::CatalogueWriter() {
    m_catalogue.manufacturers.append({kMaker, kMakerName, {}, {}, 0});
    // Ids are handed out by counting up from the manufacturer's, so the first record gets 2.
    // Adding or reordering records shifts the ids of those that follow.
    m_lastId = kMaker;
    // Implants and pins come last because they look up sleeves and analogs, and implants also copy
    // the abutment lists. Sleeves and analogs must be in the catalogue by then.
    AddSleeves();
    AddAnalogs();
    AddAbutments();
    AddImplants();
    AddPins();
}

// Kind, line and name together must be unique, because the uuid is made from them and the mesh id
// from the uuid: two equal sets would share one STL file. The line is needed for sizes that recur,
// as the straight and the angled abutments of a connection have the same size names. The build
// runs only in Write, long after the caller's locals are gone, so closures have to capture by
// value.
void CatalogueWriter::Fill(STLExtendedData& item, const char* kind, const QString& line, const QString& name, Id parent,
                           int colour, Build build) {
    const QUuid uuid = stllib::assetUuid(kind, kMakerName, line, name);
    item.id = ++m_lastId;
    item.name = name;
    item.pId = parent;
    item.color = colour;
    item.uuid = uuid.toString(QUuid::WithoutBraces);
    item.stlDataId = stllib::impl::store::hashUuidToId(uuid);
    item.revisionId = 1;
    m_work.push_back({item.stlDataId, std::move(build)});
}

void CatalogueWriter::AddSleeves() {
    const auto add = [&](STLSleeve& sleeve, const char* kind, const QString& name, const GuideSleeve& size) {
        // Capturing by value copies the size itself, although it is a reference here. The pin
        // loops below pass temporaries, which would be gone by the time the mesh is built.
        Fill(sleeve, kind, {}, name, kMaker, kSteel, [=] {
            return size.lip > 0 ? Sleeve(size.outer, size.inner, size.length, size.lip, size.lipHeight)
                                : PinWay(size.outer, size.inner, size.length);
        });
        sleeve.original_name = Reference(name);
        sleeve.manufacturer_name = kMakerName;
        sleeve.model_name = name;
        sleeve.dextsleeve = size.outer;
        sleeve.dintsleeve = size.inner;
        sleeve.lslsleeve = size.length;
        sleeve.hexagon_diameterguide = size.lip;
        sleeve.lip_heightguide = size.lipHeight;
        m_catalogue.sleeves.append(sleeve);
    };
    // Guide sleeves must be added first and in table order: AddImplants takes sleeve i of the
    // catalogue to be entry i of kGuideSleeves.
    for (const GuideSleeve& size : kGuideSleeves) {
        STLSleeve sleeve;
        sleeve.type = 1;
        sleeve.cylinder_hexagonguide = true;
        sleeve.hslsleeve = size.aboveImplant;
        sleeve.custom_sleeve_support = size.customSupport;
        add(sleeve, "sleeve", size.name, size);
    }
    constexpr double high = 6;
    for (const PinSize& pin : kPins)
        for (const double length : pin.lengths) {
            // The head stops at the sleeve, so each length has one of its own.
            const QString name = PinSleeve(pin, length);
            STLSleeve sleeve;
            // The sleeve takes up the first 6 of the length, so a length of 16 gives 10.
            sleeve.lpinsleeve = length - high;
            add(sleeve, "pin sleeve", name,
                {pin.sleeve, pin.diameter + 2, pin.diameter + 0.05, high, pin.diameter + 3, 0.6, 0, 0});
        }
    for (const StackedPinSize& pin : kStackedPins) {
        STLSleeve sleeve;
        sleeve.lpinsleeve = pin.length - high;
        // The bore is 0.05 wider than the pin. For a diameter of 1.3 that is 1.35, and the outside
        // measures 3.35 with a sleeve but 1.39 without one. A pin without a sleeve also gets no
        // lip, which makes add build a PinWay.
        const double wall = pin.hasSleeve ? 1 : 0.02, inner = pin.diameter + 0.05;
        add(sleeve, "pin sleeve", pin.sleeve,
            {pin.sleeve, inner + 2 * wall, inner, high, pin.hasSleeve ? pin.diameter + 3 : 0, pin.hasSleeve ? 0.6 : 0,
             0, 0});
        // add has already put a copy into the catalogue, so the maker is changed there and not in
        // the local sleeve. original_name keeps its usual prefix, which AddPin relies on.
        m_catalogue.sleeves.last().manufacturer_name = kStackedMaker;
    }
}

void CatalogueWriter::AddAnalogs() {
    // AddImplants uses the value of a Connection as a position in both m_analogs and the
    // extrusions. The table must therefore list the connections in the order of their values, and
    // these analogs must precede those for pins.
    for (const ConnectionParts& parts : kConnections) {
        STLExtrusion analog;
        const Connection connection = parts.connection;
        Fill(analog, "analog", {}, parts.name + QStringLiteral(" Analog"), kMaker, kSteel,
             [=] { return Analog(connection); });
        // This sets implant analogs apart from pin analogs, which keep the default; AddPin looks
        // only at those with 0.
        analog.modelType = 1;
        analog.d1model = 4.1;
        analog.d2model = 4.5;
        analog.l1model = 12;
        analog.l2model = 3;
        analog.support_lenght = 30;
        analog.base_lenght = 40;
        m_analogs.push_back(analog.id);
        m_catalogue.extrusions.append(analog);
    }
    for (const PinSize& pin : kPins) {
        STLExtrusion analog;
        const double diameter = pin.diameter;
        Fill(analog, "analog", {}, QStringLiteral("Pin %1").arg(Size(diameter)), kMaker, kSteel,
             [=] { return PinAnalog(diameter); });
        // AddPin finds the analog by comparing this with the pin's diameter for equality, so it
        // has to be the table's value and not a rounded one.
        analog.dmodelpin = diameter;
        analog.d1model = diameter + 3;
        analog.base_lenght = 40;
        m_catalogue.extrusions.append(analog);
    }
}

void CatalogueWriter::AddAbutments() {
    STLExtendedData cylinder, scanBody;
    // The two secondary parts are made once, ahead of the loop, because the multi-unit abutments
    // of every connection link to their ids.
    Fill(cylinder, "secondary abutment", {}, "Temporary Cylinder", kMaker, kTitanium, TemporaryCylinder);
    Fill(scanBody, "secondary scan abutment", {}, "Multi-unit Scan Body", kMaker, kPlastic, MultiUnitScanBody);
    m_catalogue.secAbuts.append(cylinder);
    m_catalogue.secScanAbuts.append(scanBody);

    for (const ConnectionParts& parts : kConnections) {
        const Connection connection = parts.connection;
        const double diameter = parts.abutmentDiameter;
        // Collects the ids of all abutments made for this connection, of whatever model.
        // AddImplants later gives the whole list to each implant with that connection.
        auto& fitting = m_abutments[static_cast<std::size_t>(connection)];
        const auto model = [&](const QString& kind) {
            STLBaseData record;
            record.id = ++m_lastId;
            record.name = parts.name + QStringLiteral(" ") + kind;
            record.pId = kMaker;
            m_catalogue.abutmentModels.append(record);
            return record;
        };
        // Registers the abutment as fitting but leaves it to the caller to append it to the
        // catalogue, so that the multi-unit loop can still add its secondary ids.
        const auto add = [&](const STLBaseData& line, double collar, double angle, int colour, Build build) {
            STLAbutment abutment;
            // The mesh is raised by the same Engagement that is stored as connector_height below.
            // The two must agree, or the abutment would sit at the wrong depth.
            Fill(abutment, "abutment", line.name, Sizes(diameter, collar), line.id, colour,
                 [=] { return Raised(build(), Engagement(connection)); });
            abutment.diameter = diameter;
            abutment.collar_height = collar;
            abutment.angle = angle;
            abutment.connector_height = Engagement(connection);
            fitting.append(abutment.id);
            return abutment;
        };
        const STLBaseData straight = model("Straight");
        for (const double collar : kCollars)
            m_catalogue.abutments.append(
                add(straight, collar, 0, kGold, [=] { return Abutment(connection, diameter, collar, 0); }));
        for (const double angle : kAngles) {
            // Each angle is a model of its own, so the same collar heights can recur under each
            // without their names clashing.
            const STLBaseData line = model(QStringLiteral("Angled %1°").arg(angle));
            for (const double collar : kCollars)
                m_catalogue.abutments.append(
                    add(line, collar, angle, kGold, [=] { return Abutment(connection, diameter, collar, angle); }));
        }
        const STLBaseData healing = model("Healing");
        // The height is passed as the collar, so it ends up in collar_height and in the name: a
        // diameter of 4.5 and a height of 5 give "4.5x5".
        for (const double height : {3., 5., 7.})
            m_catalogue.abutments.append(
                add(healing, height, 0, kTitanium, [=] { return HealingAbutment(connection, diameter, height); }));
        const STLBaseData multiUnit = model("Multi-unit");
        for (const double collar : {1.5, 2.5, 3.5}) {
            STLAbutment abutment =
                add(multiUnit, collar, 0, kGold, [=] { return MultiUnitAbutment(connection, collar); });
            // The links are set before the append, since the catalogue receives a copy.
            abutment.secondaryAbutmentIds.append(cylinder.id);
            abutment.secondaryScanAbutmentIds.append(scanBody.id);
            m_catalogue.abutments.append(abutment);
        }
        STLExtendedData scan;
        Fill(scan, "scan abutment", {}, parts.name + QStringLiteral(" Scan Body"), kMaker, kPlastic,
             [=] { return ScanBody(connection); });
        scan.connector_height = Engagement(connection);
        m_scanAbutments[static_cast<std::size_t>(connection)].append(scan.id);
        m_catalogue.scanAbuts.append(scan);
    }
}

void CatalogueWriter::AddImplants() {
    const auto addModel = [&](const QString& name) {
        STLImplantModel model;
        model.id = ++m_lastId;
        model.name = name;
        model.pId = kMaker;
        m_catalogue.implantModels.append(model);
        return model;
    };
    // Completes an implant with its size and sleeves and appends it, so everything else must be
    // set on it before the call.
    const auto finish = [&](STLImplant& implant, double diameter, double length) {
        implant.diameter = diameter;
        implant.length = length;
        // The narrowest sleeve that lets it pass comes first.
        for (int i = 0; i < m_catalogue.sleeves.size() && i < static_cast<int>(kGuideSleeves.size()); ++i)
            if (diameter <= kGuideSleeves[static_cast<std::size_t>(i)].widest)
                implant.sleeveIds.append(m_catalogue.sleeves[i].id);
        // front() needs at least one match, so the widest guide sleeve must let the thickest
        // implant pass.
        implant.defaultSleeveId = implant.sleeveIds.front();
        for (const STLSleeve& sleeve : m_catalogue.sleeves)
            if (sleeve.id == *implant.defaultSleeveId)
                implant.jsonData.insert(QStringLiteral("sleeveString"), sleeve.original_name);
        m_catalogue.implants.append(implant);
    };
    for (const ImplantLine& line : kImplantLines) {
        const STLImplantModel model = addModel(line.name);
        for (const double diameter : line.diameters)
            for (const double length : line.lengths) {
                // The thinnest implants of a line take a connection of their own: with diameters
                // 3.5, 4 and 5, only 3.5 gets line.narrowest. Comparing with == is exact here, as
                // both values come from the same list.
                const Connection connection = diameter == line.diameters.front() ? line.narrowest : line.connection;
                const auto position = static_cast<std::size_t>(connection);
                STLImplant implant;
                const Shape shape = line.shape;
                Fill(implant, "implant", model.name, Sizes(diameter, length), model.id, kTitanium,
                     [=] { return Implant(shape, connection, diameter, length); });
                implant.connector_height = ConnectorHeight(connection);
                implant.connection_sides = 6;
                implant.abutmentIds = m_abutments[position];
                implant.scanAbutmentIds = m_scanAbutments[position];
                implant.extrusionIds.append(m_analogs[position]);
                implant.defaultExtrusionId = m_analogs[position];
                // Works by position because the connection analogs were the first extrusions
                // added.
                implant.jsonData.insert(QStringLiteral("modelString"),
                                        m_catalogue.extrusions[static_cast<int>(position)].name);
                finish(implant, diameter, length);
            }
    }
    // One-piece implants get sleeves through finish but no abutments, scan abutments or analog.
    const STLImplantModel ball = addModel("One-piece Ball");
    for (const double diameter : kBallDiameters)
        for (const double length : kBallLengths) {
            STLImplant implant;
            Fill(implant, "implant", ball.name, Sizes(diameter, length), ball.id, kTitanium,
                 [=] { return BallImplant(diameter, length); });
            implant.connector_height = kBallHeight;
            finish(implant, diameter, length);
        }
}

void CatalogueWriter::AddPins() {
    // The sleeve name is put together by PinSleeve just as in AddSleeves, because AddPin finds the
    // sleeve by that name.
    for (const PinSize& size : kPins)
        for (const double length : size.lengths)
            AddPin(Sizes(size.diameter, length), size.diameter, length, PinSleeve(size, length));
    // Stacked pins share their name with their sleeve; the kind passed to Fill keeps the two uuids
    // apart.
    for (const StackedPinSize& size : kStackedPins) AddPin(size.sleeve, size.diameter, size.length, size.sleeve);
}

void CatalogueWriter::AddPin(const QString& name, double diameter, double length, const QString& sleeveName) {
    STLPin pin;
    Fill(pin, "pin", {}, name, kMaker, kSteel, [=] { return FixationPin(diameter, length); });
    pin.diameter = diameter;
    pin.length = length;
    // A sleeve of exactly this name must exist, since the default is dereferenced right after the
    // loop.
    for (const STLSleeve& sleeve : m_catalogue.sleeves)
        if (sleeve.name == sleeveName) pin.defaultSleeveId = sleeve.id;
    pin.sleeveIds.append(*pin.defaultSleeveId);
    // The diameter must be one of those in kPins, which are the only ones with a pin analog. That
    // holds for stacked pins as well, for the id found here is dereferenced without a check.
    for (const STLExtrusion& analog : m_catalogue.extrusions)
        if (analog.modelType == 0 && analog.dmodelpin == diameter) pin.defaultModelId = analog.id;
    pin.extrusionIds.append(*pin.defaultModelId);
    pin.jsonData.insert(QStringLiteral("sleeveString"), Reference(sleeveName));
    // Has to be worded like the analog's name in AddAnalogs, so that the string names the same
    // extrusion as the id.
    pin.jsonData.insert(QStringLiteral("modelString"), QStringLiteral("Pin %1").arg(Size(diameter)));
    m_catalogue.pins.append(pin);
}

// Returns true only if every mesh and the catalogue were written. After a failure, STL files
// already written stay in the folder.
bool CatalogueWriter::Write(const QString& folder) {
    const QDir dir(folder);
    if (!dir.mkpath(QStringLiteral("stl"))) return false;
    struct Written {
        QString sha256;
        QList<float> box;
        bool whole = false;
    };
    // Sized up front so that each worker fills its own element without a lock and nothing moves
    // while they run.
    std::vector<Written> written(m_work.size());
    stllib::ParallelFor(
        m_work.size(),
        [&](std::size_t i) {
            const Mesh mesh = m_work[i].build();
            const QByteArray stl = stllib::writeStl(mesh);
            const QString path = dir.filePath(QStringLiteral("stl/%1_1.stl").arg(m_work[i].meshId));
            written[i] = {stllib::impl::store::Sha256(stl), stllib::stlBoundingBox(mesh),
                          stllib::impl::store::WriteWhole(path, stl)};
        },
        1);
    // Meshes are looked up by id because the queue follows the order of the Fill calls, while the
    // catalogue sorts its items by type. The pointers hold as written is not resized any more.
    std::unordered_map<Id, const Written*> byMesh;
    for (std::size_t i = 0; i < m_work.size(); ++i) byMesh[m_work[i].meshId] = &written[i];
    bool whole = true;
    const auto describe = [&](auto& items) {
        for (STLExtendedData& item : items) {
            // at() throws for an id without a mesh, so each item in the lists below must have gone
            // through Fill. Models and the manufacturer have no mesh and are not described.
            const Written& mesh = *byMesh.at(item.stlDataId);
            item.sha256Hash = mesh.sha256;
            item.stlBoundingBox = mesh.box;
            // One failed file is enough to make this false for good, but the remaining items are
            // still described.
            whole = whole && mesh.whole;
        }
    };
    describe(m_catalogue.implants);
    describe(m_catalogue.abutments);
    describe(m_catalogue.scanAbuts);
    describe(m_catalogue.secAbuts);
    describe(m_catalogue.secScanAbuts);
    describe(m_catalogue.sleeves);
    describe(m_catalogue.extrusions);
    describe(m_catalogue.pins);
    const auto json = rapidjson_serializer::serializeCatalogue(m_catalogue);
    // The catalogue is written last and only if all meshes are in place, so a new catalogue.json
    // does not name a mesh that failed to be written.
    return whole && json && stllib::impl::store::WriteWhole(dir.filePath(QStringLiteral("catalogue.json")), *json);
}

}  // namespace generic
