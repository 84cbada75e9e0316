#!/bin/bash
# Lists every include that points up. A room knows those that stand below it in this table, and none of its own line.
rooms='
tests bench
roadhost
sample subassemblies
roadway/module
roadway/quantities roadway/intersection roadway/sectioneditor roadway/missingcode roadway/exchange roadway/measures
roadway/rehab
roadway/sectioncorridor
roadway/solids
roadway/corridor/display
roadway/corridor/attributes
roadway/corridor/rebuild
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
' $(find platform roadway subassemblies sample roadhost tests bench -name '*.h' -o -name '*.cpp')
