#pragma once

/// The steps and the end of bone grafts, and of volumes on surfaces in the sandbox.
void RegisterGraftPanels();
/// Those in which bones are found in the CT.
void RegisterBonePanels();
void RegisterToothPanels();
