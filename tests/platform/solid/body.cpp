/*
 * Lofts solids between cross sections, cuts other solids out of them and compares volumes, counts,
 * tags and faults with values worked out by hand. The helpers set upright sections across the y
 * axis, so a station is a y, an offset an x and an elevation a z. A body that could not be made
 * tells the reason through fault(), and bytes() with fromBytes() carries a body through storage
 * and back.
 */
#include "platform/solid/journal.h"

#include <gtest/gtest.h>

#include <fstream>
#include <unistd.h>

using namespace Kgm;

namespace {

/// An upright closed section across the y axis. Corners are offset and elevation.
Wire section(double station, std::vector<CxGePoint2d> corners) {
    CxGePoint3dArray points;
    for (const CxGePoint2d& corner : corners)
        points.push_back({corner.x, station, corner.y});
    points.push_back(points.front());
    return *makeWire(points);
}

// Edge 0 is the top at elevation 0, followed by the right side, the bottom and the left side;
// tests below address edges by this order.
Wire box(double station, double width = 10, double depth = 2) {
    return section(station, {{0, 0}, {width, 0}, {width, -depth}, {0, -depth}});
}

// Adds up the cross products of a fan from the first vertex; the length of the sum is twice the
// area. For a box of 10 by 2 two edges give 20 each, so 40 / 2 = 20. The wire must have an edge,
// and its edges are taken as straight.
double areaOf(const Wire& wire) {
    CxGeVector3d twice;
    const CxGePoint3d origin = wire.edges.front().start.position;
    for (const Edge& edge : wire.edges)
        twice = twice + (edge.start.position - origin).cross(edge.end.position - origin);
    return twice.length() / 2;
}

/// The volume between two sections with equally many edges: Simpson's rule is exact for what ruled faces enclose.
double prismatoid(const Wire& a, const Wire& b) {
    // The section halfway, with corners paired by index; both wires need their edges in the same
    // order.
    std::vector<Edge> middle;
    for (size_t i = 0; i < a.edges.size(); ++i) {
        const auto half = [](const CxGePoint3d& p, const CxGePoint3d& q) { return p + (q - p) * 0.5; };
        middle.push_back({{half(a.edges[i].start.position, b.edges[i].start.position), {}},
                          {half(a.edges[i].end.position, b.edges[i].end.position), {}},
                          {}});
    }
    // One corner is enough, because each section lies at a single y.
    const double length = std::abs(b.edges[0].start.position.y - a.edges[0].start.position.y);
    return length * (areaOf(a) + 4 * areaOf({middle}) + areaOf(b)) / 6;
}

} // namespace

TEST(RuledLoft, SolidBetweenTwoRectangles) {
    const Body body = ruledLoft({box(0), box(20)}, Loft::solid);
    ASSERT_TRUE(body.isSolid()) << int(body.fault());
    EXPECT_DOUBLE_EQ(body.volume(), 400);
    EXPECT_EQ(body.edges().size(), 12u);
    EXPECT_EQ(body.faces().size(), 6u);
    EXPECT_EQ(body.extents(), CxDbExtents({0, 0, -2}, {10, 20, 0}));
    // Six faces of two triangles make 12, and a triangle takes four entries in the list.
    EXPECT_EQ(body.mesh().faces.size(), 4 * 12u);
}

TEST(RuledLoft, VolumeIsThatOfPrismatoidsFarFromTheOriginToo) {
    const std::vector<Wire> sections{section(0, {{0, 0}, {4, -0.1}, {5, -1}, {0, -0.8}}),
                                     section(10, {{0.5, 0.2}, {4, 0.3}, {6, -0.4}, {0, -0.5}}),
                                     section(25, {{-1, 0}, {3, 0}, {5, -2}, {1, -1}})};
    const double expected = prismatoid(sections[0], sections[1]) + prismatoid(sections[1], sections[2]);
    EXPECT_NEAR(ruledLoft(sections, Loft::solid).volume(), expected, 1e-12 * expected);
    std::vector<Wire> turned = sections;
    // Turns the sections and moves them millions of units away, where doubles keep fewer digits
    // after the point; hence the wider tolerance below.
    for (Wire& wire : turned)
        wire.transform(CxGeMatrix3d::translation({3.5e6, 5.7e6, 400}) * CxGeMatrix3d::rotation(1, {0, 0, 1}));
    EXPECT_NEAR(ruledLoft(turned, Loft::solid).volume(), expected, 1e-6 * expected);
}

TEST(RuledLoft, SectionsMayDifferInTheirNumberOfEdges) {
    const Wire four = box(0), six = section(10, {{0, 0}, {5, 0.5}, {10, 0}, {10, -2}, {5, -2.5}, {0, -2}}),
               last = box(20);
    const Body whole = ruledLoft({four, six, last}, Loft::solid);
    ASSERT_TRUE(whole.isSolid());
    // What lies between two sections does not depend on those beyond them.
    EXPECT_NEAR(whole.volume(),
                ruledLoft({four, six}, Loft::solid).volume() + ruledLoft({six, last}, Loft::solid).volume(), 1e-9);
    // The first two edges of the four are halved.
    const Body bare = ruledLoft({four, six}, Loft::solid);
    EXPECT_EQ(bare.edges().size(), 3 * 6u);
    EXPECT_EQ(bare.edges()[0].end.position, CxGePoint3d(5, 0, 0));
    // Edge 1 is the other half of the top, so edge 2 is the upper half of the right side, from 0
    // down to -1.
    EXPECT_EQ(bare.edges()[2].end.position, CxGePoint3d(10, 0, -1));
}

TEST(RuledLoft, EdgesMayBeDividedAtTheirEnds) {
    const Wire whole = box(0);
    for (const bool atEnd : {false, true}) {
        Wire divided = box(20);
        const Edge edge = divided.edges[0];
        // The dividing vertex lies on an end of the edge, so one of the two parts has no length.
        // The volume must stay at 10 * 2 * 20 = 400.
        Vertex between = atEnd ? edge.end : edge.start;
        between.dividesEdge = true;
        divided.edges[0].end = between;
        divided.edges.insert(divided.edges.begin() + 1, {between, edge.end});
        EXPECT_NEAR(ruledLoft({whole, divided}, Loft::solid).volume(), 400, 1e-4) << atEnd;
    }
}

TEST(RuledLoft, SaysWhyThereIsNone) {
    const Wire open = *makeWire(CxGePoint3dArray{{0, 0, 0}, {1, 0, 0}, {1, 0, 1}});
    EXPECT_EQ(ruledLoft({box(0)}, Loft::solid).fault(), Fault::tooFewSections);
    EXPECT_EQ(ruledLoft({box(0), {}}, Loft::solid).fault(), Fault::emptySection);
    EXPECT_EQ(ruledLoft({box(0), open}, Loft::solid).fault(), Fault::openSection);
    EXPECT_EQ(ruledLoft({box(0), box(0)}, Loft::solid).fault(), Fault::noVolume);
}

TEST(RuledLoft, TagsGoOnWhereTheSectionsAgree) {
    std::vector<Wire> sections{box(0), box(20)};
    for (Wire& wire : sections)
        for (int32_t i = 0; i < 4; ++i) {
            wire.edges[size_t(i)].tags = {i};
            // A corner is stored twice, as the start of edge i and the end of the edge before; (i
            // + 3) % 4 gives edge 3 for i = 0.
            wire.edges[size_t(i)].start.tags = wire.edges[size_t(i + 3) % 4].end.tags = {10 + i};
        }
    // Edge 2 and corner 1 now differ from the first section, so their face and rib have to come
    // out without tags.
    sections[1].edges[2].tags = {7};
    sections[1].edges[1].start.tags = sections[1].edges[0].end.tags = {};
    const Body body = Body::fromBytes(ruledLoft(sections, Loft::solid).bytes());
    std::vector<Tags> faces, ribs;
    for (const Face& face : body.faces())
        faces.push_back(face.tags);
    for (const Edge& edge : body.edges())
        if (edge.start.position.y != edge.end.position.y) ribs.push_back(edge.tags);
    EXPECT_EQ(faces, (std::vector<Tags>{{0}, {1}, {}, {3}, {}, {}}));
    EXPECT_EQ(ribs, (std::vector<Tags>{{10}, {}, {12}, {13}}));
}

TEST(Body, TrianglesFillAllOfAFlatFace) {
    // The first area is 4 * 1 + 1 * 2 = 6. In the third the sides cross at (4/3, 4/3), leaving
    // triangles of 4 * 4/3 / 2 = 8/3 and 2 * 2/3 / 2 = 2/3, which both count as positive.
    const struct {
        std::vector<CxGePoint2d> corners;
        double area;
    } cases[]{
        {{{0, 0}, {2, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 3}, {0, 3}}, 6}, // with a corner on a straight side
        {{{0, 0}, {4, 0}, {4, 2}, {2, 0}, {0, 2}}, 4},                 // it touches itself
        {{{0, 0}, {4, 0}, {0, 2}, {2, 2}}, 8.0 / 3 + 2.0 / 3},         // it crosses itself
        {{{0, 0}, {1e-3, 0}, {5000, 1e-3}, {5000, 2e-3}}, 2.5},        // a layer that thins out
    };
    for (const auto& [corners, area] : cases) {
        const Body body = ruledLoft({section(0, corners), section(1, corners)}, Loft::solid);
        ASSERT_TRUE(body) << int(body.fault());
        const Mesh mesh = body.mesh();
        CxGeVector3d twice; // what looks the wrong way counts against the rest
        for (size_t i = 0; i < mesh.faces.size(); i += 4) {
            const auto at = [&](size_t corner) { return mesh.points[size_t(mesh.faces[i + corner])]; };
            // Corners lie at y 0 or 1, so a sum of 0 picks the triangles of the first cap.
            if (at(1).y + at(2).y + at(3).y == 0) twice = twice + (at(2) - at(1)).cross(at(3) - at(1));
        }
        // That cap faces towards negative y, which makes the y of its cross products negative;
        // they hold twice the area.
        EXPECT_NEAR(-twice.y / 2, area, 1e-6 * area);
    }
}

TEST(Body, BytesThatAreDamagedGiveNone) {
    const std::string bytes = ruledLoft({box(0), box(20)}, Loft::solid).bytes();
    EXPECT_EQ(Body::fromBytes(bytes).volume(), 400);
    for (size_t i = 0; i < bytes.size(); i += 4) {
        std::string damaged = bytes;
        damaged[i] = char(0x55); // a coordinate, or a place that does not exist
        const Body body = Body::fromBytes(damaged);
        // The changed bytes may still describe a solid, for instance with another coordinate;
        // otherwise the fault has to say damaged.
        EXPECT_TRUE(body.isSolid() || body.fault() == Fault::damaged) << i;
        EXPECT_EQ(Body::fromBytes(std::string_view(bytes).substr(0, i)).fault(), Fault::damaged);
    }
}

TEST(Subtract, HolesInsideAreTakenOut) {
    const Body bar = ruledLoft({box(0), box(10), box(20), box(30)}, Loft::solid);
    const auto duct = [](double from, double to, double left) {
        const std::vector<CxGePoint2d> corners{{left, -0.5}, {left + 1, -0.5}, {left + 1, -1.5}, {left, -1.5}};
        return ruledLoft({section(from, corners), section(to, corners)}, Loft::solid);
    };
    // The bar holds 10 * 2 * 30 = 600. The ducts are 1 by 1, so they take 30 and 20 from it.
    const Body one = subtract(bar, duct(0, 30, 1)), two = subtract(one, duct(0, 20, 5));
    EXPECT_NEAR(one.volume(), 600 - 30, 1e-9) << int(one.fault());
    EXPECT_NEAR(two.volume(), 600 - 50, 1e-9) << int(two.fault());
    // This duct reaches neither end of the bar, so it leaves a closed cavity of 10.
    EXPECT_NEAR(subtract(two, duct(10, 20, 8)).volume(), 600 - 60, 1e-9);
    // At y = 5 the cut meets the outline and both ducts; at 25 the second duct has ended.
    EXPECT_EQ(slice(two, {-1, 5}, {11, 5}, -9, 9).size(), 3u);
    EXPECT_EQ(slice(two, {-1, 25}, {11, 25}, -9, 9).size(), 2u);
    EXPECT_EQ(Body::fromBytes(two.bytes()).volume(), two.volume());
    // The caps of the bar are two triangles each without holes; a hole with four corners adds eight.
    EXPECT_EQ(one.mesh().faces.size(), 4 * (3 * 8 + 2 * 8 + 2 * 2 + 2 * 6u - 8));
    // The duct starts at x = 20, beyond the bar's width of 10, which is reported as a fault.
    EXPECT_EQ(subtract(bar, duct(0, 30, 20)).fault(), Fault::nothingTaken);
}

TEST(Subtract, AHoleThatBreaksThroughIsCutOutToo) {
    std::vector<Wire> sections{box(0), box(10), box(20)};
    for (Wire& wire : sections)
        for (Edge& edge : wire.edges)
            edge.tags = {4};
    const Body bar = ruledLoft(sections, Loft::solid);
    const std::vector<CxGePoint2d> corners{{2, -1}, {4, -1}, {4, -1.5}, {2, -1.5}};
    std::vector<CxGePoint2d> raised = corners;
    for (CxGePoint2d& corner : raised)
        corner.y += 2;
    const Body left = subtract(bar, ruledLoft({section(0, corners), section(20, raised)}, Loft::solid));
    // The hole rises by 2 over 20; its upper side leaves the bar at 10, its lower side at 15.
    ASSERT_TRUE(left.isSolid()) << int(left.fault());
    // The hole is 2 wide and 0.5 high with a mean length of 12.5 inside the bar, so 12.5 is taken
    // away.
    EXPECT_NEAR(left.volume(), 400 - 2 * 0.5 * (10 + 15) / 2, 1e-6);
    EXPECT_EQ(left.faces()[0].tags, Tags{4});
}

TEST(Journal, KeepsTheInputOfEachOperation) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("journal" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    {
        const Journal journal(folder);
        ruledLoft({box(0), box(10)}, Loft::solid);
    }
    // The journal is gone by now, so this loft must leave no second file.
    ruledLoft({box(0), box(10)}, Loft::solid);
    std::ifstream file(folder / "0001 loft 1.obj");
    const std::string text(std::istreambuf_iterator<char>(file), {});
    EXPECT_NE(text.find("v 10 10 -2\n"), std::string::npos) << text;
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
    std::filesystem::remove_all(folder);
}
