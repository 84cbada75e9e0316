#!/bin/bash
# What only the host program itself can show. Takes the program; each line that fails is printed.
host=$(realpath "$1")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder" || exit 1
failures=0
expect() { # what, exit code wanted, exit code
    [ "$2" = "$3" ] && return
    echo "$1: exit code $3 instead of $2"
    failures=1
}

[ "$("$host" --help | wc -l)" -gt 5 ]; expect "help" 0 $?
"$host" --version | grep -qE "^RvcRoadway [0-9]+\.[0-9]+$"; expect "the version" 0 $?
"$host" paint 2>/dev/null; expect "an unknown command" 2 $?
"$host" sample "" 2>/dev/null; expect "a drawing without a name" 2 $?
"$host" sample --help >/dev/null; expect "help on a command" 0 $?
"$host" sample --quiet 2>/dev/null; expect "an unknown option" 2 $?
"$host" sample folder/ 2>/dev/null; expect "a folder in place of a drawing" 2 $?
[ -z "$(ls)" ]; expect "no drawing of these names" 0 $?
"$host" sample a.road >/dev/null; expect "a new drawing" 0 $?
cp a.road b.road
"$host" sample a.road 2>/dev/null; expect "a drawing that is there" 1 $?
"$host" draw a.road b.road 2>/dev/null; expect "a drawing in place of a picture" 2 $?
"$host" earthwork a.road b.road 2>/dev/null; expect "a drawing in place of a report" 2 $?
cmp -s a.road b.road; expect "drawings that were refused" 0 $?
cp b.road sample.road
(ulimit -f 1 && "$host" tour . >/dev/null 2>&1); expect "a tour that cannot save its drawing" 1 $?
cmp -s sample.road b.road; expect "the drawing that lay in its place" 0 $?
"$host" draw a.road a.svg; expect "a picture" 0 $?
"$host" draw a.road sections.svg sections; expect "a sheet of cross-sections" 0 $?
grep -q "0+580.00" sections.svg; expect "its titles" 0 $?

"$host" section a.road 0+120 >/dev/null 2>&1; expect "a section of a road that is not built" 1 $?
"$host" section a.road 0+1200 2>/dev/null; expect "a station with too many digits" 2 $?
"$host" section a.road 12a 2>&1 | grep -q '"12a" is no station'; expect "what is no station" 0 $?
"$host" earthwork a.road a.xml >/dev/null 2>&1; expect "earthworks of a road that is not built" 1 $?
[ ! -e a.xml ]; expect "no report of it" 0 $?
"$host" solids a.road >/dev/null 2>&1; expect "solids of it" 1 $?

"$host" rebuild a.road >/dev/full 2>/dev/null; expect "lost output" 1 $?
cmp -s a.road b.road; expect "a drawing whose output was lost is saved" 1 $?
"$host" earthwork a.road a.xml >/dev/null; expect "a report" 0 $?
[ -s a.xml ]; expect "its file" 0 $?
"$host" section a.road 0+120 >section; expect "a section" 0 $?
grep -q "^Main road, Centre line, 0+120.00" section; expect "its road and station" 0 $?
grep -qE "^ +Lane right +ETW +4\.000 +-0\.100 " section; expect "its edge" 0 $?
"$host" solids a.road | grep -q "^  Gravel  *[1-9]"; expect "the sum of a material" 0 $?
cp b.road a.road
"$host" rebuild a.road 2>/dev/null | head -1 >/dev/null
cmp -s a.road b.road; expect "a drawing whose output was closed early is saved" 1 $?
exit $failures
