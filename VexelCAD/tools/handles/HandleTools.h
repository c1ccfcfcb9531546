#pragma once

/// Registers the tools that take objects by handles, and offers them in edit panels and in the menus of objects.
void RegisterHandleTools();
