#include "VexelOpen/study/TLoader.h"

struct TLoader::Data {};

TLoader::TLoader(const PlannerEntry&, TDatabase&, QSettings&, Services) {}
TLoader::~TLoader() = default;

Status TLoader::LoadFiles(const LoadRequest&, QWidget*) {
    return Fail(Failure::Kind::Internal, "The planner can't be opened yet.");
}
bool TLoader::isBusy() const {
    return false;
}
QString TLoader::convertedProjectFile() const {
    return {};
}
void TLoader::abortLoading() {}
