#pragma once

#include <QString>
#include <functional>
#include <memory>

class xReconstructionBase;
class xVisualObject;

/// The classes that a project can bring into the document, by the names of their elements. Modules above register
/// theirs once, at start. What a project holds beyond them is kept and written back.
namespace DocumentClasses {

void RegisterObject(const QString& elementName, std::function<std::unique_ptr<xVisualObject>()> make);
void RegisterReconstruction(const QString& elementName, std::function<std::unique_ptr<xReconstructionBase>()> make);

/// Null for names that nobody registered.
std::unique_ptr<xVisualObject> MakeObject(const QString& elementName);
std::unique_ptr<xReconstructionBase> MakeReconstruction(const QString& elementName);

}  // namespace DocumentClasses
