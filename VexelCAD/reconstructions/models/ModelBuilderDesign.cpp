#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

#include <algorithm>

void StumpDieSettings::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject*) const {
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    Visit(*this, [&](const char* member, const auto& value) {
        xSerializeLibrary::WriteArray(document, element, member, &value, 1);
    });
}

void StumpDieSettings::Read(const QDomElement& element, xLoadProject*) {
    Visit(*this, [&](const char* member, auto& value) {
        xSerializeLibrary::ReadArray(element.firstChildElement(member), &value);
    });
}

std::vector<int> ModelBuilderDesign::Stumps() const {
    std::vector<int> stumps;
    for (const auto& [number, tooth] : teeth)
        if (const auto line = margins.find(number);
            line != margins.end() && line->second.IsDefined() && !implants.Registered(number))
            stumps.push_back(number);
    return stumps;
}

bool ModelBuilderDesign::GetsDie(int tooth) const {
    return !std::ranges::count(withoutDie, tooth);
}
