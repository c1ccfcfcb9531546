#pragma once

/// The panels of the workflow "Model Builder", and what becomes of its models.
void RegisterModelBuilderPanels();
