#pragma once

/// First base of every window object, so that code which holds one can tell what it holds.
class KVynWinBase {
public:
    enum Type { OfDocument = 0, OfShow = 1 };
    virtual Type getWindowBaseType() const = 0;

protected:
    ~KVynWinBase() = default;
};
