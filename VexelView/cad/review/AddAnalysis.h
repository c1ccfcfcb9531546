#pragma once

#include <functional>
#include <memory>

class QBoxLayout;
class QWidget;
class xObject;

/// Adds the button "Analyze" to a panel, and below it the controls of the tool that shows how wide sections are.
/// `parameters` tell the tool what to work on.
void AddAnalysis(QBoxLayout& column, QWidget& panel, std::function<std::unique_ptr<xObject>()> parameters);
