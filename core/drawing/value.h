#pragma once
// What all drawing values share. A value (a fill, an outline, a scene …) is a counted pointer to a record of optional
// members. A null value says nothing at all, which differs from a default and from an explicit "none". A getter without
// its member answers the default. The members of each record stand in one list:
//
//     M(double, width, Width, 76200.0)
//     M(double, height, Height, 76200.0)
//
// DRAWING_RECORD makes the record of it, DRAWING_MEMBERS the members hasWidth(), width(), setWidth() and removeWidth().
#include "core/store/atom_data.h"

#include <cstdint>

namespace drawing {

/// A record whose members each have a presence bit. Absent members hold their default.
template <class Record>
class OptionalRecord : public ZavAtomData {
public:
    /// Never changes; getters of null values read it.
    static const Record &defaults()
    {
        static const Record *const record = new Record;
        return *record;
    }

    bool has(int member) const { return present >> member & 1; }
    void mark(int member) { present |= uint64_t(1) << member; }
    void unmark(int member) { present &= ~(uint64_t(1) << member); }

    bool isEqual(const ZavAtomData *other) const override
    {
        const auto *o = static_cast<const Record *>(other);
        return o && present == o->present && static_cast<const Record *>(this)->isSame(*o);
    }
    ZavAtomData *clone() const override { return new Record(*static_cast<const Record *>(this)); }

    uint64_t present = 0;
};

/// Base of the value classes over such a record.
template <class R>
class OptionalValue : public ZavAtomWrapper<R> {
public:
    using Record = R;
    using ZavAtomWrapper<R>::ZavAtomWrapper;

protected:
    const R &record() const { return this->isNull() ? R::defaults() : *this->data(); }
};

}

#define DRAWING_MEMBER_BIT(Type, name, Name, ...) Has##Name,
#define DRAWING_MEMBER_FIELD(Type, name, Name, ...) Type name { __VA_ARGS__ };
#define DRAWING_MEMBER_SAME(Type, name, Name, ...) &&(!has(Has##Name) || name == other.name)

#define DRAWING_MEMBER_ACCESS(Type, name, Name, ...)                                                                   \
    bool has##Name() const { return this->record().has(Record::Has##Name); }                                           \
    Type name() const { return this->record().name; }                                                                  \
    void set##Name(const Type &value)                                                                                  \
    {                                                                                                                  \
        Record *record = this->edit();                                                                                 \
        record->name = value;                                                                                          \
        record->mark(Record::Has##Name);                                                                               \
    }                                                                                                                  \
    void remove##Name()                                                                                                \
    {                                                                                                                  \
        if (!has##Name())                                                                                              \
            return;                                                                                                    \
        Record *record = this->edit();                                                                                 \
        record->name = Record::defaults().name;                                                                        \
        record->unmark(Record::Has##Name);                                                                             \
    }

/// Inside the body of the record.
#define DRAWING_RECORD(MEMBERS)                                                                                        \
    enum Member { MEMBERS(DRAWING_MEMBER_BIT) MemberCount };                                                           \
    MEMBERS(DRAWING_MEMBER_FIELD)                                                                                      \
    template <class Same>                                                                                              \
    bool isSame(const Same &other) const                                                                               \
    {                                                                                                                  \
        return true MEMBERS(DRAWING_MEMBER_SAME);                                                                      \
    }

/// Inside the body of the value class.
#define DRAWING_MEMBERS(MEMBERS) MEMBERS(DRAWING_MEMBER_ACCESS)
