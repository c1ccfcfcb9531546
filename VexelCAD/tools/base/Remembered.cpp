/*
 * Fills panel elements from stored settings and writes their final values back on destruction.
 * Each Keep reads at once and queues a writer that refers to the element, so the element must
 * still exist when the destructor runs the writers. Read and Write choose between the general
 * settings and those of the document's context.
 */
#include "VexelCAD/tools/base/Remembered.h"

#include "VexelCAD/document/xDocument.h"
#include "foundation/settings/xIni.h"

Remembered::~Remembered() {
    for (const auto& write : m_writers) write();
}

void Remembered::Keep(params::Switch& element, const QString& key) {
    element.Value = Read(key, static_cast<int>(element.Value)) != 0;
    m_writers.emplace_back([this, &element, key] { Write(key, static_cast<int>(element.Value)); });
}

void Remembered::Keep(params::Selection& element, const QString& key) {
    const int place = Read(key, element.Selected);
    // The stored place may not fit the present list: with 3 items 0 to 2 are taken, while 5 leaves
    // the selection as it was.
    if (place >= 0 && place < static_cast<int>(element.Items.size())) element.Selected = place;
    m_writers.emplace_back([this, &element, key] { Write(key, element.Selected); });
}

float Remembered::Read(const QString& key, float fallback) const {
    return m_everywhere ? static_cast<float>(ReadFloatSetting(m_context, key, fallback))
                        : xDocument::GetInstance()->ReadContextFloatSetting(m_context, key, fallback);
}

int Remembered::Read(const QString& key, int fallback) const {
    return m_everywhere ? ReadIntegerSetting(m_context, key, fallback)
                        : xDocument::GetInstance()->ReadContextIntegerSetting(m_context, key, fallback);
}

// The document may already be gone when the destructor gets here; the value is then dropped.
void Remembered::Write(const QString& key, float value) const {
    if (m_everywhere)
        WriteFloatSetting(m_context, key, value);
    else if (const xDocument* const document = xDocument::GetInstance())
        document->WriteContextFloatSetting(m_context, key, value);
}

void Remembered::Write(const QString& key, int value) const {
    if (m_everywhere)
        WriteIntegerSetting(m_context, key, value);
    else if (const xDocument* const document = xDocument::GetInstance())
        document->WriteContextIntegerSetting(m_context, key, value);
}
