#!/bin/bash
# Lists every include that points up, every member that is defined outside the room of its class, and every file or
# folder that the README names and that does not exist.
#
# A room knows those that stand below it in this table, and none of its own line.
rooms='
bench
tests
roadhost
sample subassemblies
roadway/module
roadway/quantities roadway/intersection roadway/sectioneditor roadway/exchange roadway/measures
roadway/rehab
roadway/sectioncorridor
roadway/solids
roadway/corridor/display
roadway/corridor/attributes
roadway/corridor/rebuild
roadway/missingcode
roadway/corridor/features
roadway/corridor/editing
roadway/corridor/model
roadway/transitions
roadway/assembly
roadway/subassembly/run
roadway/roadwaystate
roadway/assembly/structure
roadway/subassembly
roadway/codefiles
roadway/styles
roadway/sections
roadway/common
platform/subassemblycode
platform/sections
platform/profiles
platform/alignments
platform/featurelines
platform/views
platform/surfaces
platform/labels
platform/entities
platform/services
platform/styles
platform/settings
platform/attributes
platform/hooks
platform/framework
platform/solid
platform/host
platform/xml
platform/json
platform/files
platform/common
platform/geometry
'
cd "$(dirname "$0")/.." || exit 2
failed=0
awk -v rooms="$rooms" '
    function roomOf(path) {
        while (sub("/[^/]*$", "", path))
            if (path in level) return path
        return ""
    }
    BEGIN {
        count = split(rooms, lines, "\n")
        for (i = 1; i <= count; ++i) {
            many = split(lines[i], names, " ")
            for (k = 1; k <= many; ++k) level[names[k]] = i
        }
    }
    /^#include "/ {
        split($0, parts, "\"")
        from = roomOf(FILENAME); to = roomOf(parts[2])
        if (from != "" && (from == to || to != "" && level[from] < level[to])) next
        print FILENAME ":" FNR ": " (from == "" || to == "" ? "one of the rooms is not in the table" : "points up") ": " $0
        ++found
    }
    END { exit found > 0 }
' $(find platform roadway subassemblies sample roadhost tests bench -name '*.h' -o -name '*.cpp') || failed=1

# Rooms inside one room share their classes. Subassemblies ask the assembly that they belong to, and do that in its room.
awk '
    function outerRoom(path) {
        count = split(path, parts, "/")
        return count > 2 ? parts[1] "/" parts[2] : parts[1]
    }
    /^(class|struct) [A-Za-z0-9_]+/ && !/^[a-z]+ [A-Za-z0-9_]+;/ && FILENAME ~ /h$/ { home[$2] = outerRoom(FILENAME) }
    /^[A-Za-z][^(]*::~?[A-Za-z0-9_]+\(/ && FILENAME ~ /cpp$/ {
        name = $0
        sub(/\(.*/, "", name)
        sub(/.*[ *&>]/, "", name)
        owner = name
        sub(/::.*/, "", owner)
        room = outerRoom(FILENAME)
        if (!(owner in home) || home[owner] == room) next
        if (home[owner] == "roadway/subassembly" && room == "roadway/assembly") next
        print FILENAME ":" FNR ": belongs into " home[owner] ": " name
        ++found
    }
    END { exit found > 0 }
' $(find platform roadway subassemblies sample roadhost -name '*.h') \
    $(find platform roadway subassemblies sample roadhost -name '*.cpp') || failed=1

for name in $(grep -oE '`[a-z_]+(/[A-Za-z0-9_./]*|[.](cpp|h))`' README.md | tr -d '`'); do
    find . -path ./build -prune -o -path "*/${name%/}" -print | grep -q . || { echo "README.md: no $name" && failed=1; }
done
exit $failed
