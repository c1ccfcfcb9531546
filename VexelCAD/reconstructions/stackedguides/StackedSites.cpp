/*
 * Stores the sites, osteotomy guides and bars of a stacked guide design as XML and reads them
 * back, and fits the numbers of a changed plan to those a design already uses. One list of element
 * names serves both writing and reading of a site, so the two can't drift apart. Each Read empties
 * its container before filling it.
 */
#include "VexelCAD/reconstructions/stackedguides/StackedSites.h"

#include "VexelCAD/reconstructions/engine/DesignKind.h"

namespace {

/// Each value with the name of its element.
void Values(auto& site, auto&& value) {
    // The site is const when written and changeable when read. An element renamed here would no
    // longer be found in projects that were stored before.
    value("Name", site.name);
    value("SleeveManufacturer", site.sleeveMaker);
    value("SleeveModel", site.sleeveModel);
    value("IsPin", site.isPin);
    value("Origin", site.sleeve.Origin);
    value("Direction", site.sleeve.Direction);
    value("BiDirection", site.sleeve.Across);
    value("DefaultDiameter", site.sleeve.Diameter);
    value("Length", site.sleeve.Height);
    value("SleeveDiameter", site.sleeveDiameter);
    value("Create", site.create);
    value("Parametric", site.parametric);
    value("HoleDiameter", site.holeDiameter);
    value("Diameter", site.shape.Diameter);
    value("Angle", site.shape.Angle);
    value("TopSleeveRoundness", site.shape.Roundness);
    value("NumberOfNotches", site.shape.Notches);
    value("NotchesHeight", site.shape.NotchesHeight);
    value("NotchesThickness", site.shape.NotchesThickness);
    value("NotchesLength", site.shape.NotchesLength);
    value("NotchesRotation", site.shape.NotchesRotation);
}

}  // namespace

void StackedSite::TakeSupport(const StackedSite& other) {
    // Name, sleeve, isPin and sleeveDiameter stay, as they come from the plan and not from the
    // user's choice.
    create = other.create;
    parametric = other.parametric;
    holeDiameter = other.holeDiameter;
    shape = other.shape;
}

void StackedSites::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement all = document.createElement(name);
    parent.appendChild(all);
    for (const auto& [number, site] : *this) {
        QDomElement own = document.createElement("Support");
        own.setAttribute("Key", number);
        all.appendChild(own);
        Values(site,
               [&](const char* element, const auto& value) { DesignStorage::Write(document, own, element, value); });
    }
}

void StackedSites::Read(const QDomElement& element) {
    clear();
    for (QDomElement own = element.firstChildElement(); !own.isNull(); own = own.nextSiblingElement()) {
        bool known = false;
        const int number = own.attribute("Key").toInt(&known);
        // Without this, a key that is no number would be read as site 0.
        if (!known) continue;
        // The new site starts with its defaults, and an element that isn't stored leaves them:
        // without Create, create stays true.
        Values((*this)[number], [&](const char* name, auto& value) {
            if (const QDomElement stored = own.firstChildElement(name); !stored.isNull())
                DesignStorage::Read(stored, value);
        });
    }
}

void OsteotomyGuides::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement all = document.createElement(name);
    parent.appendChild(all);
    for (const OsteotomyGuide& guide : *this) {
        QDomElement own = document.createElement("VadoraPluginOsteotomyGuide");
        all.appendChild(own);
        DesignStorage::Write(document, own, "Id", guide.number);
        DesignStorage::Write(document, own, "SelectedToothOrderNumbers", guide.sites);
    }
}

void OsteotomyGuides::Read(const QDomElement& element) {
    clear();
    for (QDomElement own = element.firstChildElement(); !own.isNull(); own = own.nextSiblingElement()) {
        OsteotomyGuide& guide = emplace_back();
        DesignStorage::Read(own.firstChildElement("Id"), guide.number);
        DesignStorage::Read(own.firstChildElement("SelectedToothOrderNumbers"), guide.sites);
    }
}

void BarPaths::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    // Leaves before the element is made, so that without a project not even an empty one is
    // written.
    if (!project) return;
    QDomElement all = document.createElement(name);
    parent.appendChild(all);
    for (const auto& [number, path] : *this) {
        if (path.points.empty()) continue;
        path.Write(document, all, "Bar", project);
        // The path doesn't know its number. Its element is the last one right after the call, so
        // the key is put there.
        all.lastChildElement().setAttribute("Key", number);
    }
}

void BarPaths::Read(const QDomElement& element, xLoadProject* project) {
    clear();
    for (QDomElement own = element.firstChildElement(); !own.isNull(); own = own.nextSiblingElement())
        (*this)[own.attribute("Key").toInt()].Read(own, project);
}

StackedPlan StackedPlan::NumberedLike(const StackedSites& known) const {
    constexpr int NextBore = 1000;
    std::map<int, int> numbers;
    std::set<int> taken;
    // Pairs sites by kind and name, in the order of their numbers. The insert stands last in the
    // condition, so an old number is used up only by a site that matches, and only once: two pins
    // of the same name get two different numbers.
    for (const auto& [number, site] : sites)
        for (const auto& [old, same] : known)
            if (!numbers.count(number) && same.isPin == site.isPin && same.name == site.name &&
                taken.insert(old).second)
                numbers[number] = old;
    // Starts above both lists: with numbers up to 105 in the plan and 102 in the design, the first
    // new pin becomes 106, which no other site has.
    int next = std::max(sites.empty() ? 0 : sites.rbegin()->first, known.empty() ? 0 : known.rbegin()->first);
    StackedPlan same = *this;
    same.sites.clear();
    same.bodies.clear();
    for (const auto& [number, site] : sites) {
        // A new implant keeps its number, because that is its tooth.
        if (!numbers.count(number)) numbers[number] = site.isPin ? ++next : number;
        same.sites[numbers[number]] = site;
    }
    for (const auto& [part, mesh] : bodies) {
        // Bodies of one site lie 1000 apart. If pin 103 becomes 101, body 1103 gives 1103 % 1000 =
        // 103 and turns into 1103 - 103 + 101 = 1101. A body without a site keeps its number.
        const int number = part.second % NextBore;
        const auto own = numbers.find(number);
        same.bodies[{part.first, own == numbers.end() ? part.second : part.second - number + own->second}] = mesh;
    }
    return same;
}
