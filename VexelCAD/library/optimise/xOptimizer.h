#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "VexelCAD/library/optimise/xOptimizationParameters.h"

namespace xReg2D3D {

class xOptimizerInterface {
public:
    using Cost = std::function<double(std::vector<double>)>;
    using Settings = std::map<std::string, std::any>;

    virtual ~xOptimizerInterface() = default;
    /// The free parameters, packed and in scaled units, for which the cost is lowest.
    virtual std::vector<double> execute(Cost cost, xOptimizationParameters parameters, const Settings& settings) = 0;
};

template <class Concrete>
class xOptimizer : public xOptimizerInterface {};

/// Optimisers by name, for callers that read the name from settings.
class xRegisterableOptimizerInterface {
public:
    using Factory = std::unique_ptr<xOptimizerInterface> (*)();

    virtual ~xRegisterableOptimizerInterface() = default;
    virtual void DoNotInheritFromInterface() = 0;

    static std::map<std::string, Factory>& GetRegistry();
    /// Null for a name that nobody registered.
    static std::unique_ptr<xOptimizerInterface> Create(const std::string& name);
};

/// Registers its type when the program starts.
template <class Concrete>
class xRegisterableOptimizer : public xRegisterableOptimizerInterface {
public:
    void DoNotInheritFromInterface() override {}
    static const bool msRegistered;
};

}  // namespace xReg2D3D
