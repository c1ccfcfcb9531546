#pragma once

class TMainForm;
class xDocument;

/// Puts copies of the plan's implants, pins and nerves into the CAD document, to look at beside what is edited. They
/// are hidden at first, and tools leave them alone.
void AddPlanContext(const TMainForm& form, xDocument& document);
