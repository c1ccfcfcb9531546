#pragma once

#include <functional>

class TWorkflowPage;

/// Leads back to the step of the scan bodies, where that tooth's implant can be found anew or, on demand, replaced.
/// `arrived` keeps there what the way forward is to bring back.
void GoToScanBody(TWorkflowPage& page, int step, int tooth, bool replace, std::function<void()> arrived);
