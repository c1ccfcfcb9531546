#pragma once

class QWidget;
class xDocument;

enum class ModelChoice { CreateNew, EditExisting, Cancel };
/// Before another printable model is begun in a project that has one. The one to edit is the active workflow then, and
/// has holes for what the plan holds now.
ModelChoice AskAboutModels(xDocument& document, QWidget* parent);
