# Finds each #include that doesn't look downwards. The build runs this over all sources, and stops at the first fault.

BEGIN {
    # From the ground up. A floor sees itself and all below it. Above them each folder is a subject, and sees no other;
    # what lies in app/ itself sees all.
    channels = "engine/(channels/|json[.]|save_file[.])"
    count = split(channels " engine/ app/records/ app/core/ app/kit/ app/[a-z]+/services/ app/frame/ " \
                  "app/[a-z]+/parts/ app/.+/ app/", floors)
    subjects = count - 1
}

function floorOf(file,    floor) {
    for (floor = 1; floor <= count; ++floor)
        if (file ~ "^" floors[floor]) return floor
    return 0
}

function isBelow(included, file) {
    if (file ~ "^host/") return included ~ "^(host/|" channels ")"
    if (floorOf(file) == subjects && floorOf(included) == subjects) {
        sub("[^/]+$", "", file)
        return index(included, file) == 1
    }
    return floorOf(included) && floorOf(included) <= floorOf(file)
}

/^#include ".+\// {
    split($0, line, "\"")
    if (isBelow(line[2], FILENAME)) next
    print FILENAME ":" FNR ": error: " line[2] " isn't below this file"
    hasFailed = 1
}

END { exit hasFailed }
