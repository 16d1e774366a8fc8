#pragma once
#include "core/base/byte_source.h"

#include <QSharedDataPointer>
#include <QString>
#include <vector>

namespace zav {

/// What a file holds and no model knows, kept on the record that it belongs to and written back unchanged.
/// Shared until written; empty for most records, which then cost one null pointer.
class RawParts {
public:
    struct Part {
        QString owner; ///< where it stands: the element or part that held it
        QString name; ///< element name or relationship type
        QString contentType; ///< of whole package parts; else empty
        zbase::ByteSourcePtr bytes; ///< large parts are read from their file when somebody asks
        bool isLink = false; ///< out of the file, to the address in `bytes`. Parts within may lack a type, and hold whatever strangers like.

        friend bool operator==(const Part &a, const Part &b);
    };

    RawParts();
    RawParts(const RawParts &other);
    RawParts(RawParts &&other) noexcept;
    RawParts &operator=(const RawParts &other);
    RawParts &operator=(RawParts &&other) noexcept;
    ~RawParts();

    bool isEmpty() const;
    const std::vector<Part> &parts() const;
    void append(Part part);
    /// The first part with that owner and name, or null.
    const Part *find(const QString &owner, const QString &name) const;
    void remove(const QString &owner, const QString &name);

    friend bool operator==(const RawParts &a, const RawParts &b) { return a.d == b.d || a.parts() == b.parts(); }
    friend bool operator!=(const RawParts &a, const RawParts &b) { return !(a == b); }

private:
    struct Data;
    QSharedDataPointer<Data> d;
};

}
