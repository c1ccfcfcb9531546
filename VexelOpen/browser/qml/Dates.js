.pragma library

// Days come from the program as midnight UTC, which is the day before for everybody west of Greenwich.
function text(day) {
    if (!day || isNaN(day)) return ""
    const two = number => (number < 10 ? "0" : "") + number
    return two(day.getUTCDate()) + "/" + two(day.getUTCMonth() + 1) + "/" + day.getUTCFullYear()
}

// The same day as midnight here, or null.
function local(day) {
    return !day || isNaN(day) ? null : new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate())
}
