/*
 * Keeps the text of a guide plan within the tool data of an xInputMode, so that it can be written
 * to and read from a project. Set and Get work on the record in memory, while Register makes its
 * element name known for loading.
 */
#include "VexelView/cad/GuideRecord.h"

#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

namespace {

/// Stands beside the data of tools, under a number that no tool has.
constexpr TTool place{-39};
constexpr const char* elementName = "SurgicalGuidePlan";

struct Record : xSerialize {
    Record() = default;
    explicit Record(QString text) : Text(std::move(text)) {}

    bool ReadOnElement(QDomElement& child, xLoadProject*) override {
        // Elements with other names are passed over as a success; only an unreadable Text fails.
        return child.tagName() != "Text" || xSerializeLibrary::ReadValue(child, Text);
    }
    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject*) override {
        QDomElement element = document.createElement(elementName);
        parent.appendChild(element);
        xSerializeLibrary::WriteValue(document, element, "Text", Text);
        return element;
    }

    QString Text;
};

}  // namespace

QString guiderecord::Get(const xInputMode& input) {
    // The cast gives null for missing data or another type, and both yield an empty text.
    const auto* const record = dynamic_cast<const Record*>(input.GetToolData(place));
    return record ? record->Text : QString();
}

void guiderecord::Set(xInputMode& input, const QString& plan) {
    // An empty plan leaves no record behind, so Get can't tell it from one never set.
    plan.isEmpty() ? input.RemoveToolData(place) : input.SetToolData(place, std::make_unique<Record>(plan));
}

void guiderecord::Register() {
    xInputMode::RegisterToolData(elementName, [] { return std::make_unique<Record>(); });
}
