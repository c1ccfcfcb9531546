// Compiled once for each precompiled header.
