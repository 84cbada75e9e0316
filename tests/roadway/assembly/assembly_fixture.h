// Assemblies of subassemblies whose code is written in the test.
#pragma once

#include "roadway/assembly/assembly.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/run_setup.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"

#include <functional>

/// A subassembly that runs a function of the test in place of a code file.
class CodedSubassembly : public RvcDbSubassembly {
public:
    /// Draws into the record of the subassembly. Null: the subassembly does nothing.
    using Code = std::function<void(RvcImpRoadwayState& state, RvcSubassemblyData& section)>;
    Code code;

    /// The subassemblies that ran in a layout. Each such run changes the subassembly.
    static inline CxDbObjectIdArray layoutRuns;
    Crvx::ErrorStatus runInLayout() override {
        layoutRuns.push_back(objectId());
        setLocalName(getLocalName() + "!");
        return Crvx::eOk;
    }

    Crvx::ErrorStatus runForRoadwayState(const std::string& baselineName, const ParamSets& targets) const override {
        RvcImpRoadwayState& state = setUpRunParameters(*this, RunMode::corridor, baselineName, targets)->imp();
        if (code) code(state, *state.data.getSubassemblyData(objectId()));
        return Crvx::eOk;
    }
};

struct AssemblyTest : SubassemblyTest {
    AssemblyTest() {
        ::registerClass({"CodedSubassembly", "RvcDbSubassembly", "CODED_SUBASSEMBLY", 25, 0, make<CodedSubassembly>});
        const auto made = drawing.add(std::make_unique<RvcDbAssembly>());
        assemblyId = made->objectId();
    }

    CxDbObjectId addSubassembly(const std::string& name, CodedSubassembly::Code code = {}) {
        const auto made = drawing.add(std::make_unique<CodedSubassembly>());
        made->setSubassemblyName(name);
        made->code = std::move(code);
        return made->objectId();
    }

    /// Lets the roadway state hold the structure of the assembly, as whoever applies it does.
    RvcImpRoadwayState& prepareState() {
        RvcImpRoadwayState& state = RvcDbRoadwayState::getRoadwayState(&drawing)->imp();
        state.data.clear();
        state.data.setAssemblyData(open<RvcDbAssembly>(assemblyId, Access::read)->getAssemblyData());
        return state;
    }

    CxDbObjectId assemblyId;
    const ApplyRequest::Targets noTargets;
};
