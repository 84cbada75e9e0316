// What subassembly code is written with.
//
// A subassembly is a class that draws one part of a cross-section. Its code file is a shared library. This is a whole
// one:
//
//     #include "roadway/subassembly/run/section_code.h"
//
//     using namespace Subassembly;
//     constexpr Length width{"Width", 3.5, 12}; // at first 3.5 in drawings in metres, 12 in those in feet
//     constexpr Input<double> slope{"Slope", -0.02};
//     const Codes crown{"Crown"}, edge{"ETW"}, top{"Top", "Pave"};
//
//     struct Lane : Code {
//         void inputs(Declaration& declare) const override { declare(side, width, slope); }
//         void draw(CrossSection& section) const override {
//             const double end = section[width];
//             section.link({section.point(0, 0, crown), section.point(end, end * section[slope], edge)}, top);
//         }
//     };
//
//     extern "C" const SubassemblyLibrary* subassemblyLibrary() {
//         static const SubassemblyClass classes[] = {{"Own.Lane", makeCode<Lane>}};
//         static const SubassemblyLibrary library{.classes = classes};
//         return &library;
//     }
//
// With the product installed, CMake builds "OwnLane.dll" from it:
//
//     find_package(RvcRoadway REQUIRED)
//     add_library(OwnLane MODULE own_lane.cpp)
//     set_target_properties(OwnLane PROPERTIES PREFIX "" SUFFIX .dll)
//     target_link_libraries(OwnLane PRIVATE RvcRoadway::subassembly)
//
// Drawings run code from trusted folders only. `roadhost trust FOLDER` makes a folder one.
//
// The module runs `draw` once for the layout of the subassembly, where there is no road, and then at each station of a
// corridor. Codes say what an element is: surfaces, feature lines, solids and styles find it by them.
//
// People see a parameter by its name, unless it has numbers of texts: `{"Width", 3.5, 12, {1, 2}}` shows text 1 as its
// name and text 2 as its description. They stand beside the code file in "OwnLane.json":
//
//     {"1": "Lane width", "2": "Width of the lane"}
//
// Code that cannot draw throws, such as `std::runtime_error("The lane is too narrow.")`. The user reads the message in
// the event log, and nothing of what the code has drawn is kept.
//
// This is the only header that users' code includes. They compile a code file once and keep it for years, while the
// module changes: so what is declared here depends on names alone. No inline member reads a field of a class of the
// module, and whoever changes what compiled code relies on (the fields of a parameter or a point, the virtual functions
// of `Code`, what a function means) gives the namespace the next number. Older code files are then refused, and say
// why.
#pragma once

#include "platform/subassemblycode/subassembly_code.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class CxDbDatabase;
class RvcSubassemblyData;
enum class ParamKind : uint32_t;
struct RvcVantrelParamValue;

namespace Subassembly {
#ifdef _GLIBCXX_DEBUG // its lists have another layout: the module refuses the code file by these names
inline namespace v1WithCheckedLists {
#else
inline namespace v1 {
#endif

// ---- Parameters. They are constants: a class declares them, and reads them from its cross-section.

/// The numbers of a parameter's display name and description; 0: there is none.
struct Texts {
    int32_t name = 0, description = 0;
};
template <class Value>
concept ParameterValue = std::same_as<Value, bool> || std::same_as<Value, int32_t> || std::same_as<Value, double> ||
    std::same_as<Value, std::string_view>;
/// A value that the user gives.
template <ParameterValue Value> struct Input {
    std::string_view name;
    Value otherwise = {}; ///< until the user gives one
    Texts texts = {};
};
/// A length that the user gives, in drawing units. Until then it is one of these two: the first in metric drawings.
struct Length {
    std::string_view name;
    double metres, feet;
    Texts texts = {};
};
/// One of up to four named values that the user chooses from. Code reads its place in the list, from 0.
struct Choice {
    struct Named {
        constexpr Named(const char* name = "", int32_t text = 0) : name(name), text(text) {}
        std::string_view name;
        int32_t text;
    };
    std::string_view name;
    std::array<Named, 4> values;
    int32_t otherwise = 0;
    Texts texts = {};
};
/// A value that the code gives and people read.
template <ParameterValue Value> struct Output {
    std::string_view name;
    Texts texts = {};
};
/// Something in the drawing that the user can aim the subassembly at, for each region of a corridor.
struct Target {
    enum Kind : int32_t { surface = 1, alignment = 2, profile = 3, offset = 4, elevation = 5 };
    std::string_view name;
    Kind kind;
};

/// The side on which a subassembly lies; on the left its drawing is mirrored. The four texts follow each other.
constexpr Choice sideWithTexts(int32_t first) {
    return {"Side", {{{"Right", first + 2}, {"Left", first + 3}}}, 0, {first, first + 1}};
}
inline constexpr Choice side{"Side", {"Right", "Left"}};
/// An output of subassemblies that lean with the superelevation. They set it to 1 in their layout, and assemblies flag
/// the ends about which the road can turn.
inline constexpr Output<int32_t> turnsWithRoad{"SupportAOR"};

/// Takes the parameters of a class, in the order in which people read them.
class Declaration {
public:
    /// Takes parameters into a record. Lengths are in the units of the drawing; null: of the working drawing.
    explicit Declaration(RvcSubassemblyData& record, const CxDbDatabase* drawing = nullptr);
    template <class... Parameters> void operator()(const Parameters&... parameters) { (add(parameters), ...); }

private:
    template <class Value> void add(const Input<Value>& input);
    template <class Value> void add(const Output<Value>& output);
    void add(const Length& length);
    void add(const Choice& choice);
    void add(const Target& target);
    RvcVantrelParamValue& add(std::string_view name, ParamKind kind, uint32_t usage, const Texts& texts);

    RvcSubassemblyData& record_;
    const CxDbDatabase* drawing_;
    int16_t count_ = 0;
};

// ---- Drawing

/// The code names that an element carries. Each new list is looked up among all that there are: keep those that do not
/// change as constants.
class Codes {
public:
    Codes() = default;
    Codes(std::initializer_list<std::string_view> names) : Codes(std::span(names.begin(), names.size())) {}
    explicit Codes(std::span<const std::string_view> names);

private:
    [[maybe_unused]] const void* list_ = nullptr;
};

/// The cross-section of one run. Everything is measured from the point where the subassembly hangs: elevations upwards,
/// offsets away from there, to the right or, on the left side, to the left.
class CrossSection {
public:
    struct Run; ///< what the module keeps of it, see section_run.h
    explicit CrossSection(Run& run);

    template <class Value> Value operator[](const Input<Value>& input) const;
    double operator[](const Length& length) const;
    /// Whether the length changes along the road here: a transition gives it.
    bool isDriven(const Length& length) const;
    int32_t operator[](const Choice& choice) const;
    template <class Value> void set(const Output<Value>& output, Value value);

    struct Point {
        double offset, elevation;
        uint32_t index;
    };
    Point point(double offset, double elevation, const Codes& codes = {});
    struct Ends {
        Point from, to;
    };
    /// Draws a link between two points and gives its position, by which shapes name it. The points stand in braces,
    /// where they are made in their order: `link({section.point(0, 0), section.point(width, 0)}, top)`.
    uint32_t link(const Ends& ends, const Codes& codes = {});
    /// Draws one link that leads through the bends of a line, of which only offsets and elevations count. Nothing hangs
    /// from its bends.
    uint32_t linkThrough(const Ends& ends, std::span<const Point> bends, const Codes& codes = {});
    /// Draws the area that links enclose, in whatever order they are given.
    uint32_t shape(std::span<const uint32_t> links, const Codes& codes);
    uint32_t shape(std::initializer_list<uint32_t> links, const Codes& codes) {
        return shape(std::span(links.begin(), links.size()), codes);
    }
    void addCode(uint32_t link, std::string_view code);
    /// Leads links with a code on from the subassemblies before: where those end above or below a point of this one, an
    /// upright link joins them. So the formation of a road is one line, however deep its parts are.
    void join(const Point& begin, std::string_view code);
    /// Whether the subassembly begins on the baseline of the assembly along which it is drawn.
    bool isOnBaseline() const;
    /// Whether that baseline is a curb return of a junction.
    bool isAlongCurbReturn() const;
    /// Whether the subassembly hangs from a point that has this code.
    bool hangsAt(std::string_view code) const;
    /// Lets what follows hang from this point, whatever point it was given.
    void attachAt(const Point& point);
    /// Leaves out all that hangs from this subassembly at this station.
    void leaveOutFollowing();
    /// What people see beside the subassembly in a layout that alone does not show what it does.
    enum class Scheme : uint32_t { in = 0, out = 2, upOrDown = 3, slope = 4, branches = 5 };
    void explainBy(Scheme scheme);

    /// Gives a point a name under which subassemblies after this one find it, on whatever baseline they hang.
    void mark(std::string_view name, const Point& point);
    std::optional<Point> marked(std::string_view name) const;

    /// Whether the subassembly runs along a road. In a layout there is nothing around it.
    bool isOnRoad() const;
    /// Rise per length away from the baseline. Only divided roads have inside lanes and shoulders.
    struct Slopes {
        double insideShoulder, insideLane, outsideLane, outsideShoulder;
    };
    /// The superelevation of the road on the side of the subassembly; `towards` -1 gives that of the other side, where
    /// offsets are negative. None: the road has no superelevation.
    std::optional<Slopes> superelevation(int towards = 1) const;

    /// How far out a target lies, straight across the road; `towards` as above. None: nothing was chosen, or it does
    /// not reach this station.
    std::optional<double> offsetOf(const Target& target, int towards = 1) const;
    /// The width of a subassembly: as far as a target lies away, else as the user says. It has none where the target
    /// lies behind the point where it hangs, or where a curb return misses it: a road has moved under its pavement.
    double width(const Target& edge, const Length& otherwise, int towards = 1) const;
    /// The elevation of a target straight across the road; of a profile the one at its station beside the road.
    std::optional<double> elevationOf(const Target& target) const;

    /// Lets the subassembly lean with the superelevation, and the road turn about its ends. One that leans to both
    /// sides of the point where it hangs names them; a roadway that turns about its centre turns about the crown then.
    void turnWithRoad();
    void turnWithRoad(const Point& crown, const Point& left, const Point& right);

    /// The elevation of a surface at an offset. None: no surface was chosen, or it has none there.
    std::optional<double> ground(const Target& surface, double offset) const;
    /// The line of a surface between two offsets, with all its bends. Only offset and elevation are set. Empty where
    /// the surface has a gap.
    std::vector<Point> groundLine(const Target& surface, double from, double to) const;
    /// Whether the ground lies above the point where the subassembly hangs. On level ground it does
    /// not: there is nothing to cut. None without ground.
    std::optional<bool> isInCut(const Target& ground) const;
    /// Where a slope, as rise per length, leads from a point to a surface; with `towards` -1 back to the road. Only
    /// offset and elevation are set.
    std::optional<Point> meet(const Target& surface, const Point& from, double slope, int towards = 1) const;
    /// Finds where a slope meets a surface that it has to reach: throws when it does not, and says why.
    Point reach(const Target& surface, const Point& from, double slope, int towards = 1) const;

private:
    Run& run_;
};

// ---- Classes

class Code : public SubassemblyCode {
public:
    virtual void targets(Declaration&) const {}
    virtual void inputs(Declaration&) const {}
    virtual void outputs(Declaration&) const {}
    virtual void draw(CrossSection& section) const = 0;

    bool run(std::string_view method, CxDbObject& roadwayState) final;
};

template <class Code> std::unique_ptr<SubassemblyCode> makeCode() { return std::make_unique<Code>(); }

} // inline namespace
} // namespace Subassembly
