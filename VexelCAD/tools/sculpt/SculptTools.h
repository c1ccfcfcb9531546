#pragma once

/// Lets the input mode make the tools that reshape surfaces by hand. They work on the object that they are started
/// with, or else on those that are selected.
void RegisterSculptTools();
