/*
 * Carries a float setting from one tool to the next: the constructor loads the value stored under
 * the property, and the destructor writes the element's current value back.
 */
#include "VexelCAD/tools/params/SharedValue.h"

#include "VexelCAD/tools/params/ToolContext.h"

SharedValue::SharedValue(params::Number<float>& element, TProperty property)
    : m_element(element), m_property(property) {
    const ToolContext::Input* const input = ToolContext::Get().input;
    if (!input) return;
    const auto known = input->Shared.find(property);
    // Writes the member directly, so no callback or signal runs; a stored 12 becomes 10 where Max
    // is 10.
    if (known != input->Shared.end()) element.Value = element.Clamped(known->second);
}

SharedValue::~SharedValue() {
    if (ToolContext::Input* const input = ToolContext::Get().input) input->Shared[m_property] = m_element.Value;
}
