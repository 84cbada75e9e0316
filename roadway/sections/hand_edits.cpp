/*
 * Carries changes made by hand over to a section that was built anew. `noteMoves` records how far
 * points were moved as run parameters of the edited section, and `repeatEdits` applies these to
 * the new section and records them there too. Points, links and shapes are matched by index alone,
 * so differing counts or link points stop the transfer. Entered parameter values are carried over
 * separately by `repeatEntered`.
 */
#include "roadway/sections/hand_edits.h"

#include "roadway/sections/subassembly_data.h"

/// The parameter of a section that has the way by which one of its points was moved.
static std::string nameOfMove(uint32_t point) { return "MovedPoint" + std::to_string(point); }

static std::optional<CxGePoint3d> moveOf(const RvcSubassemblyData& section, uint32_t point) {
    const auto found = section.findParam(nameOfMove(point), ParamKind::point, true);
    return found ? found.value->get<CxGePoint3d>() : std::nullopt;
}

void noteMoves(RvcSubassemblyData& edited, const RvcSubassemblyData& before) {
    // With another number of points the indices no longer name the same points, so nothing is
    // noted.
    if (edited.pointCount() != before.pointCount()) return;
    for (uint32_t i = 0; i < edited.pointCount(); ++i) {
        const CxGeVector3d way = edited.point(i)->position() - before.point(i)->position();
        if (way == CxGeVector3d()) continue;
        // Adds to the way noted earlier, so the note covers all moves so far: (0, 2, 0) followed
        // by (0, 0.5, 0) becomes (0, 2.5, 0).
        edited.setRunParam(nameOfMove(i), ParamKind::point, false)
            ->set(moveOf(edited, i).value_or(CxGePoint3d()) + way);
    }
}

bool repeatEdits(const RvcSubassemblyData& edited, RvcSubassemblyData& section) {
    const auto hasSamePoints = [](const auto& a, const auto& b) { return a.pointIndices == b.pointIndices; };
    // Everything is compared before the first change, so a result of false leaves `section`
    // untouched.
    if (edited.pointCount() != section.pointCount() || edited.shapeCount() != section.shapeCount() ||
        !std::ranges::equal(edited.links(), section.links(), hasSamePoints))
        return false;
    const auto repeat = [&](const RvcSubassemblyElementData& from, RvcSubassemblyElementData& to) {
        if (edited.isMarked()) to.codes = from.codes;
        to.setMarked(from.isMarked());
    };
    for (uint32_t i = 0; i < edited.pointCount(); ++i) {
        const RvcSubassemblyPointData& from = *edited.point(i);
        RvcSubassemblyPointData& to = *section.point(i);
        repeat(from, to);
        if (const auto way = moveOf(edited, i)) {
            // The way is added to the new place instead of restoring the old one, so the point
            // follows a changed design: a way of 0.5 in y takes a point now at y = 4 to 4.5.
            to.setLocation(to.position() + (*way - CxGePoint3d()));
            // Passes the note on, so that the edit can be repeated on the next section too.
            section.setRunParam(nameOfMove(i), ParamKind::point, false)->set(*way);
        } else if (from.isMarked()) // moved in an older drawing, which does not say how far
            to.setLocation(from.position());
    }
    for (uint32_t i = 0; i < edited.linkCount(); ++i)
        repeat(*edited.link(i), *section.link(i));
    for (uint32_t i = 0; i < edited.shapeCount(); ++i)
        repeat(*edited.shape(i), *section.shape(i));
    section.setMarked(edited.isMarked());
    return true;
}

// Counts the pairs of point and link at the ends of the two lists that look like splits: the link
// starts at the point, and a marked link has that point as its second. With 6 points and 5 links,
// point 5 is tried with link 4, then point 4 with link 3, until a pair fails.
uint32_t splitCount(const RvcSubassemblyData& section) {
    const auto isPart = [](const RvcSubassemblyLinkData& link) {
        return link.isMarked() && link.pointIndices.size() >= 2;
    };
    const auto divides = [&](uint32_t point, const RvcSubassemblyLinkData& rest) {
        return isPart(rest) && rest.pointIndices[0] == point &&
               std::ranges::any_of(section.links(), [&](const RvcSubassemblyLinkData& link) {
                   return isPart(link) && link.pointIndices[1] == point;
               });
    };
    uint32_t count = 0;
    // The bound by the shorter list keeps the unsigned subtractions below from wrapping.
    while (count < std::min(section.pointCount(), section.linkCount()) &&
           divides(section.pointCount() - 1 - count, section.links()[section.linkCount() - 1 - count]))
        ++count;
    return count;
}

// The prefix keeps the waiting value apart from the parameter itself.
std::string nameOfWaiting(std::string_view parameter) { return "Entered" + std::string(parameter); }

void repeatEntered(const RvcVantrelRoadwayParams& entered, RvcSubassemblyData& section) {
    RvcVantrelRoadwayParams given, all = entered;
    section.copyParams(given, RvcSubassemblyData::ParamSource::run);
    for (const ParamKind kind : {ParamKind::integer, ParamKind::real})
        for (const auto& [name, value] : given.map(kind).values())
            if (const auto* own = value.isDriven ? entered.findParam(name, kind) : nullptr) {
                // The number travels as the x of a point parameter: 3.5 entered for "Width"
                // becomes (3.5, 0, 0) under "EnteredWidth". A `double` holds each `int32_t`
                // exactly.
                const double number = kind == ParamKind::integer ? *own->get<int32_t>() : *own->get<double>();
                section.setRunParam(nameOfWaiting(name), ParamKind::point, false)->set(CxGePoint3d{number, 0, 0});
            }
    all.mergeParams(given);
    section.setParams(all, Usage::both, Usage::both, true);
}
