#pragma once

class TCPRCurve;
class TMainForm;

/// Writes the curve's points, a picture of the window and the volume into a folder that the user chooses, where each
/// patient has a folder of their own.
void ExportCPR(TMainForm& form, const TCPRCurve& curve);
