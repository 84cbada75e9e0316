/*
 * Checks the typed parameters handed to and from subassembly code: which values they take, how
 * usage selects among them, and how they are copied, merged and filed. Parameters are kept in one
 * map for each kind and found by name and kind together. addReal() sets up real values, and
 * refiled() sends a whole set through bytes and back.
 */
#include "platform/subassemblycode/parameters.h"

#include "platform/files/filename.h"
#include "platform/host/db/field_list.h"

#include <gtest/gtest.h>

// Returns the stored value itself, so that a caller can go on to describe it.
static RvcVantrelParamValue& addReal(RvcVantrelParams& params, std::string_view name, double value, uint32_t usage) {
    RvcVantrelParamValue& added = *params.add(name, ParamKind::real);
    added.set(value);
    added.usage = usage;
    return added;
}

TEST(Parameters, ValuesKeepTheirType) {
    RvcVantrelParamValue width(ParamType::real);
    // Nothing is converted: even a whole number is refused by a real parameter.
    EXPECT_FALSE(width.set(int32_t{3}));
    EXPECT_FALSE(width.set("3"));
    EXPECT_TRUE(width.set(3.6));
    EXPECT_EQ(width.get<double>(), 3.6);
    EXPECT_FALSE(width.get<std::string>());
    EXPECT_FALSE(RvcVantrelParamValue(ParamType::object).get<CxDbObjectId>()); // a null id is no value
}

TEST(Parameters, SelectorsAdmitByUsage) {
    RvcVantrelParams params, other;
    addReal(params, "In", 1, Usage::input);
    addReal(params, "Out", 2, Usage::output);
    addReal(params, "InOut", 3, Usage::both);
    params.add("Targets", ParamKind::offsetTargets)->usage = Usage::output;
    // In, InOut and the target list are counted, although the list is marked as output. A selector
    // of 0 admits all four.
    EXPECT_EQ(params.count(Usage::input), 3u); // target lists always count
    EXPECT_EQ(params.count(0), 4u);

    addReal(other, "In", -1, Usage::input);
    addReal(other, "InOut", -1, Usage::input);
    // Only what the selector admits is taken over. InOut goes from -1 to 3 and brings its usage
    // along, while In is input alone and keeps its -1.
    other.merge(params, Usage::output);
    EXPECT_EQ(other.find("In", ParamKind::real)->get<double>(), -1);
    EXPECT_EQ(other.find("InOut", ParamKind::real)->get<double>(), 3);
    EXPECT_EQ(other.find("InOut", ParamKind::real)->usage, Usage::both);

    // Removes In and InOut and leaves Out. The target list survives, which is why the set is still
    // not empty for input.
    params.clear(Usage::input);
    EXPECT_EQ(params.map(ParamKind::real).values().size(), 1u);
    EXPECT_FALSE(params.isEmpty(Usage::input));
}

TEST(Parameters, LookupsNeverAddAndUnknownKindsAnswerNothing) {
    RvcVantrelParams params;
    EXPECT_EQ(params.find("Width", ParamKind::real), nullptr);
    // A kind without a map gives null or false, and the set stays empty.
    EXPECT_EQ(params.add("Width", static_cast<ParamKind>(11)), nullptr);
    EXPECT_FALSE(params.remove("Width", static_cast<ParamKind>(0)));
    EXPECT_TRUE(params.isEmpty(Usage::both));
    RvcVantrelParamValue* width = params.add("Width", ParamKind::real);
    // Adding a name that is there returns the existing value. Names are compared with their case,
    // so "width" is another parameter.
    EXPECT_EQ(params.add("Width", ParamKind::real), width);
    EXPECT_NE(params.add("width", ParamKind::real), width);
    EXPECT_TRUE(params.remove("Width", ParamKind::real));
}

TEST(Parameters, CopiesShareNothingThatChanges) {
    RvcVantrelParams params;
    addReal(params, "Width", 3, Usage::input).describe({.displayName = "Lane width"});
    RvcVantrelParams copy = params;
    EXPECT_EQ(copy, params);
    copy.find("Width", ParamKind::real)->set(4.0);
    copy.find("Width", ParamKind::real)->describe({.displayName = "Shoulder width"});
    EXPECT_EQ(params.find("Width", ParamKind::real)->get<double>(), 3);
    EXPECT_EQ(params.find("Width", ParamKind::real)->description().displayName, "Lane width");

    RvcVantrelScriptParamDoubleMap reals;
    reals = params.map(ParamKind::real);
    EXPECT_EQ(reals, params.map(ParamKind::real));
    // A map keeps its own type, even when one of another kind is assigned to it.
    reals = params.map(ParamKind::integer);
    EXPECT_EQ(reals.paramType(), ParamType::real);
}

// Reads back into the object that was written, so reading has to replace the old content. No bytes
// may be left over, or reader and writer would disagree about the layout.
static RvcVantrelParams refiled(RvcVantrelParams params, uint16_t version) {
    std::string bytes;
    FieldList out(bytes, false, version);
    params.fields(out);
    FieldList in(bytes, true, version);
    params.fields(in);
    EXPECT_TRUE(in);
    EXPECT_EQ(in.bytesLeft(), 0u);
    return params;
}

TEST(Parameters, FileWholeAndGainTargetListsFromOldDrawings) {
    const CxDbObjectId alignment(17);
    RvcVantrelParams params;
    addReal(params, "Width", 3, Usage::both)
        .describe({.description = "of the lane", .order = 3, .limits = {{0, 10}}, .choices = {{"a", "A", 1}}});
    params.find("Width", ParamKind::real)->setReference({CxDbObjectId(18), "Shoulder width"});
    params.add("Edge", ParamKind::alignment)->set(alignment);
    params.add("Edge", ParamKind::alignment)->usage = Usage::output;
    // Has no value, so it must not turn into a target list below.
    params.add("Nothing", ParamKind::alignment);
    params.add("Kerb", ParamKind::offsetTargets)->set(std::vector{TesObjectReference(alignment)});
    EXPECT_TRUE(params.map(ParamKind::offsetTargets).refersTo(alignment));
    EXPECT_EQ(refiled(params, 632), params);

    // In version 631 target lists are not filed, so "Kerb" is lost. In their place "Edge" yields a
    // list with its one alignment, marked as input although the parameter was output, and stays a
    // parameter as well.
    const RvcVantrelParams old = refiled(params, 631);
    const auto& lists = old.map(ParamKind::offsetTargets).values();
    ASSERT_EQ(lists.size(), 1u);
    EXPECT_EQ(lists.begin()->first, "Edge");
    EXPECT_EQ(lists.begin()->second.get<std::vector<TesObjectReference>>(), std::vector{TesObjectReference(alignment)});
    EXPECT_EQ(lists.begin()->second.usage, Usage::input);
    EXPECT_NE(old.find("Edge", ParamKind::alignment), nullptr);
}

TEST(Parameters, DamagedMapsFail) {
    RvcVantrelParams params;
    params.add("W", ParamKind::boolean);
    std::string bytes;
    FieldList out(bytes, false);
    params.fields(out);
    bytes[9] = 3; // the type of the value
    // The changed type no longer fits the map, and the failure shows in the state of the field
    // list after reading.
    FieldList in(bytes, true);
    params.fields(in);
    EXPECT_FALSE(in);
}

TEST(Parameters, TextsOfACodeFile) {
    // Text that is not made of digits alone comes back unchanged. "12" is, and gives an empty text
    // here.
    EXPECT_EQ(localisedText("Width", "Lane"), "Width");
    EXPECT_EQ(localisedText("12a", "Lane"), "12a");
    EXPECT_EQ(localisedText("12", "Lane"), "");
}
