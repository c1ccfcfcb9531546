#pragma once

/// The steps in which a finished bar gets locators and screws, by the names that its table uses.
void RegisterBarPartPanels();
