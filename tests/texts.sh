#!/bin/bash
# Lists every text that code names and that texts/ lacks, every number that two texts of a file have, and every call
# that leaves a field of its text empty.
#
# Code names a text as in `constexpr ResourceText noAssembly{1822};`. Where it hands the name on, another function fills
# the fields: only calls like `resourceText(noAssembly, ...)` are counted.
cd "$(dirname "$0")/.." || exit 2
awk '
    # Counts the fields of a text: "%s", or "%3$s" for the third.
    function fieldsOf(text,    count, most, field) {
        while (match(text, /%([0-9]+[$])?[-+ #0]*[0-9]*([.][0-9]*)?[diuxXocfFeEgGs]/)) {
            field = substr(text, RSTART + 1, RLENGTH - 1)
            text = substr(text, RSTART + RLENGTH)
            if (field !~ /[$]/) ++count
            else if (field + 0 > most) most = field + 0
        }
        return count > most ? count : most
    }
    # Counts the values that follow the name in a call; the text begins behind the name.
    function valuesIn(text,    at, depth, count, inQuotes, letter) {
        for (at = 1; at <= length(text); ++at) {
            letter = substr(text, at, 1)
            if (inQuotes) {
                if (letter == "\\") ++at
                else if (letter == "\"") inQuotes = 0
            } else if (letter == "\"") inQuotes = 1
            else if (letter ~ /[({[]/) ++depth
            else if (letter ~ /[)}\]]/ && --depth < 0) return count
            else if (letter == "," && depth == 0) ++count
        }
    }
    function moduleOf(word,    found) {
        sub(/^[ ,]*/, "", word)
        if (word == "") return "RvcRoadway130"
        if (word ~ /^"/) return substr(word, 2, length(word) - 2)
        return (FILENAME, word) in modules ? modules[FILENAME, word] : modules[word]
    }
    function complain(what) {
        print FILENAME ": " what
        ++found
    }
    BEGIN { RS = "\001" } # whole files
    FILENAME ~ /json$/ {
        module = FILENAME
        gsub(/.*\/|[.]json$/, "", module)
        count = split($0, lines, "\n")
        for (i = 1; i <= count; ++i)
            if (match(lines[i], /"-?[0-9]+": "/)) {
                number = substr(lines[i], RSTART + 1) + 0
                if ((module, number) in fields) complain("two texts have the number " number)
                fields[module, number] = fieldsOf(substr(lines[i], RSTART + RLENGTH))
            }
        next
    }
    {
        gsub(/\/\/[^\n]*/, "")
        gsub(/[ \n]+/, " ")
        rest = $0
        while (match(rest, /constexpr std::string_view [A-Za-z]+ = "Rvc[A-Za-z0-9]+"/)) {
            split(substr(rest, RSTART, RLENGTH), parts, "\"")
            word = parts[1]
            sub(/ = $/, "", word)
            sub(/.* /, "", word)
            modules[word] = modules[FILENAME, word] = parts[2]
            rest = substr(rest, RSTART + RLENGTH)
        }
        rest = $0
        split("", named)
        while (match(rest, /constexpr ResourceText [^;]*;/)) {
            names = substr(rest, RSTART + length("constexpr ResourceText "), RLENGTH - length("constexpr ResourceText "))
            rest = substr(rest, RSTART + RLENGTH)
            while (match(names, /[A-Za-z]*[{][0-9]+(, *("[A-Za-z0-9]+"|[A-Za-z]+))?[}]/)) {
                name = number = module = substr(names, RSTART, RLENGTH - 1)
                names = substr(names, RSTART + RLENGTH)
                sub(/[{].*/, "", name)
                sub(/.*[{]/, "", number)
                sub(/.*[{][0-9]+/, "", module)
                module = moduleOf(module)
                ++texts
                if (!((module, number + 0) in fields)) complain("texts/" module ".json has no text " number + 0 " (" name ")")
                named[name] = fields[module, number + 0]
                if (FILENAME ~ /h$/) shared[name] = named[name]
            }
        }
        rest = $0
        while (match(rest, /resourceText\([A-Za-z:]+/)) {
            name = substr(rest, RSTART + length("resourceText("), RLENGTH - length("resourceText("))
            rest = substr(rest, RSTART + RLENGTH)
            sub(/.*:/, "", name)
            if (!(name in named) && !(name in shared) || index($0, "ResourceText& " name)) continue
            wanted = name in named ? named[name] : shared[name]
            ++calls
            if (valuesIn(rest) < wanted) complain("the text " name " has " wanted " fields, and a call fills fewer")
        }
    }
    END {
        if (texts < 100 || calls < 50) complain("only " texts + 0 " texts and " calls + 0 " calls were found")
        exit found > 0
    }
' texts/*.json $(find platform roadway subassemblies -name '*.h') \
    $(grep -rl --include='*.cpp' -i resourceText platform roadway subassemblies sample roadhost)
