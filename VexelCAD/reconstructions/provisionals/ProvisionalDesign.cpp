/*
 * Stores the posts of a provisional in a project as XML and reads them back, one element per tooth
 * with its number and single values below it. Both directions go through the same visitor, so a
 * value listed there is written and read under one name.
 */
#include "VexelCAD/reconstructions/provisionals/ProvisionalDesign.h"

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/bars/BarPart.h"

using namespace xSerializeLibrary;

namespace {

constexpr auto Pillar = "Pillar", ToothNumber = "ToothId";

/// The members under the names that projects know.
void Visit(auto& post, auto&& member) {
    // These strings are the file format: with another name here, the value in projects saved
    // before is no longer found.
    member("PillarOffset", post.pillar.PillarOffset);
    member("PillarHeight", post.pillar.PillarHeight);
    member("PillarInnerRadii", post.pillar.PillarInnerRadii);
    member("PillarOuterRadii", post.pillar.PillarOuterRadii);
    member("PillarTopRoundness", post.pillar.PillarTopRoundness);
    VisitSpacer(post.spacer, "Height", member);
}

}  // namespace

void ProvisionalPosts::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    if (empty()) return;
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [tooth, post] : *this) {
        QDomElement element = list.appendChild(document.createElement(Pillar)).toElement();
        WriteArray(document, element, ToothNumber, &tooth, 1);
        Visit(post, [&](const char* member, float value) { WriteArray(document, element, member, &value, 1); });
    }
}

void ProvisionalPosts::Read(const QDomElement& list) {
    clear();
    for (QDomElement child = list.firstChildElement(Pillar); !child.isNull();
         child = child.nextSiblingElement(Pillar)) {
        int tooth = 0;
        ReadArray(child.firstChildElement(ToothNumber), &tooth);
        ProvisionalPost post;
        Visit(post, [&](const char* member, float& value) { ReadArray(child.firstChildElement(member), &value); });
        // An entry whose number is no tooth is dropped. Of two entries for one tooth the first
        // stays, since emplace doesn't overwrite.
        if (teeth::IsToothNumber(tooth)) emplace(tooth, post);
    }
}
