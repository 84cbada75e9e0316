#!/bin/bash
# Installs what was built, and uses it as somebody who has nothing else. Takes the build folder, the compiler and its
# flags; each line that fails is printed.
build=$(realpath "$1") compiler=$2 flags=$3 project=$(realpath "$(dirname "$0")")/own_project
folder=$build/installed
rm -rf "$folder"
mkdir -p "$folder" && cd "$folder" || exit 1
failures=0
expect() { # what, exit code wanted, exit code
    [ "$2" = "$3" ] && return
    echo "$1: exit code $3 instead of $2"
    failures=1
}

cmake --install "$build" --prefix "$folder/first" >/dev/null; expect "installing" 0 $?
mv first moved
host=$folder/moved/bin/roadhost
"$host" sample a.road >/dev/null; expect "a drawing from another folder" 0 $?
"$host" rebuild a.road | grep "Surface Formation" >/dev/null; expect "its road" 0 $?

build_own() { # folder, further flags of the compiler, target
    cmake -S "$project" -B "$1" -G Ninja -DCMAKE_PREFIX_PATH="$folder/moved" -DCMAKE_CXX_COMPILER="$compiler" \
        -DCMAKE_CXX_FLAGS="$flags $2" -DCMAKE_CXX_COMPILER_LAUNCHER=ccache >/dev/null
    cmake --build "$1" --target "$3" >own.log || cat own.log
}
build_own own -fvisibility=hidden all
(cd own && ./own_road OwnLane.dll own.road) | grep -q "The lane is 3 wide."; expect "a road with a lane of one's own" 0 $?
"$host" section own/own.road 50 | grep -q "ETW"; expect "that road in the installed program" 0 $?
build_own checked -D_GLIBCXX_DEBUG OwnLane
own/own_road checked/OwnLane.dll b.road 2>&1 | grep -q "built for another version"; expect "other lists" 0 $?

mv moved/lib*/rvcroadway/texts texts
"$host" sample b.road >/dev/null 2>&1; expect "a module without texts" 1 $?
rm -rf "$folder"
exit $failures
