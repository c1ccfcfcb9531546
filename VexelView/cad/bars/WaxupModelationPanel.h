#pragma once

/// Where the user shapes the waxup itself of what goes over a bar, before anything is made of it.
void RegisterWaxupModelation();
