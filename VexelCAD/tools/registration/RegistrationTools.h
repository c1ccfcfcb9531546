#pragma once

/// Lets the input mode make the tools that bring scans onto each other and unite them.
void RegisterRegistrationTools();
