// Seeded random numbers that come out the same on every platform.
