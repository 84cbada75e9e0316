/*
 * Writes the input of kernel operations as numbered OBJ files. Open journals form a stack: each
 * remembers the one before it in outer_, and noteInJournal() writes to the one that current points
 * to. Without a journal it returns at once.
 */
#include "platform/solid/journal.h"

#include "platform/files/folder_names.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>

namespace Kgm {

namespace {

Journal* current = nullptr;

/// Writes edges as lines, faces as triangles; coordinates from the first vertex, because viewers round large ones.
void write(const std::filesystem::path& file, const Body& body) {
    std::ofstream out(file);
    // 17 significant digits bring a double back to the last bit.
    out.precision(17);
    const Mesh mesh = body.mesh();
    if (mesh.points.empty()) return;
    const CxGePoint3d origin = mesh.points.front();
    out << "# from " << origin.x << " " << origin.y << " " << origin.z << "\n";
    for (const CxGePoint3d& point : mesh.points) {
        const CxGeVector3d place = point - origin;
        out << "v " << place.x << " " << place.y << " " << place.z << "\n";
    }
    // Four numbers make a triangle, the leading 3 and three places. OBJ counts points from 1,
    // hence the + 1.
    for (size_t i = 0; i + 3 < mesh.faces.size(); i += 4)
        out << "f " << mesh.faces[i + 1] + 1 << " " << mesh.faces[i + 2] + 1 << " " << mesh.faces[i + 3] + 1 << "\n";
    for (const auto& [start, end] : body.lines())
        out << "l " << start + 1 << " " << end + 1 << "\n";
}

} // namespace

Journal::Journal(std::filesystem::path folder) : folder_(std::move(folder)), outer_(current) {
    // atoi reads the number in front: "0012 loft 1.obj" gives 12, so the next operation is 0013.
    // Names without one give 0.
    for (const std::string& name : namesIn(folder_))
        count_ = std::max(count_, std::atoi(name.c_str()));
    current = this;
}
// Journals have to end in the reverse order of their beginning, because this puts the outer one
// back without looking.
Journal::~Journal() { current = outer_; }

bool isJournalOpen() { return current != nullptr; }

void noteInJournal(std::string_view operation, std::span<const Body> input) {
    if (!current) return;
    char number[16];
    // Counted once per operation, so its inputs share a number and differ in the one at the end.
    std::snprintf(number, sizeof number, "%04d ", ++current->count_);
    for (size_t i = 0; i < input.size(); ++i)
        write(current->folder_ / (number + std::string(operation) + " " + std::to_string(i + 1) + ".obj"), input[i]);
}

} // namespace Kgm
