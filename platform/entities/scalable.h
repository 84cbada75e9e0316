// Lengths that come from a drawing in another unit.
#pragma once

/// An object whose lengths can be converted. Of all others a drawing takes over nothing from one in another unit.
class Scalable {
public:
    virtual ~Scalable() = default;
    /// Multiplies all lengths of the object, which is open for write and has just been copied. A line that has followed
    /// others in its own drawing stands by itself from now on.
    virtual void scaleBy(double factor) = 0;
};
