#pragma once

/// Adds the pages for the panoramic curve, nerves, implants and pins to every planning window that opens from now on.
void RegisterPages();
