/*
 * Saves the settings of grown gum as XML and reads them back: an element for each shape value, and
 * one that holds the contours. Both ways go through Visit, so the keys they use can't drift apart.
 */
#include "VexelCAD/reconstructions/steps/Gingiva.h"

#include "VexelCAD/io/project/xSerializeLibrary.h"

// `params` is const when called from Write and not from Read, so the same list serves both.
static void Visit(auto& params, auto&& visit) {
    visit("Offset", params.Offset);
    visit("Thickness", params.Thickness);
    visit("GingivaExtension", params.GingivaExtension);
    visit("GingivaThickness", params.GingivaThickness);
    visit("GingivaSmoothness", params.GingivaSmoothness);
}

void TGingivaParams::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement own = document.createElement(name), contours = document.createElement("BaseContours");
    parent.appendChild(own);
    Visit(*this, [&](const char* key, float value) { xSerializeLibrary::WriteArray(document, own, key, &value, 1); });
    own.appendChild(contours);
    for (const auto& contour : BaseContours)
        xSerializeLibrary::WriteArray(document, contours, "BaseContour", contour.data(),
                                      static_cast<int>(contour.size()));
}

void TGingivaParams::Read(const QDomElement& element) {
    Visit(*this, [&](const char* key, float& value) {
        // A key that is absent leaves its value as it was.
        if (const QDomElement own = element.firstChildElement(key); !own.isNull())
            xSerializeLibrary::ReadArray(own, &value);
    });
    // The contours are replaced instead: without their element the list ends up empty.
    BaseContours.clear();
    const QDomElement contours = element.firstChildElement("BaseContours");
    for (QDomElement one = contours.firstChildElement(); !one.isNull(); one = one.nextSiblingElement())
        if (std::vector<ml::vec3f> contour; xSerializeLibrary::ReadArray(one, contour))
            BaseContours.push_back(std::move(contour));
}
