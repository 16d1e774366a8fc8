#pragma once
#include "core/base/core_object.h"
#include "core/base/ptr.h"

#include <QHash>
#include <QVector>

#include <memory>
#include <optional>

/// What a collection holds at the moment, by the models that its items stand for.
struct ItemState {
    QVector<const void *> keys; ///< in order
    int active = -1; ///< in the active window
    QVector<int> selected; ///< likewise
};

/// The items of a collection that makes them when somebody asks. While somebody listens it keeps them, and tells what
/// came, went, got active or selected: after each step it compares itself with the document, so nobody who changes
/// something has to tell it.
class KFollowedItems : public KCoreObjectVectorBase {
public:
    ~KFollowedItems() override;

protected:
    explicit KFollowedItems(IKCoreObject *self);

    /// Nothing when it can't be followed.
    virtual std::optional<ItemState> itemState() { return {}; }
    /// From 0. The item's parent must not be the collection, which would keep both alive for ever.
    virtual HRESULT makeItem(int index, IKCoreObject **out) = 0;

    void startFollowing();
    void stopFollowing();

private:
    struct Ears;
    class Windows;

    void follow();
    /// Takes in what came; tells of it to those who listen already.
    void takeOver(const ItemState &now);
    void mark(const ItemState &now, CoreObjectActiveAssist *active, CoreObjectSelectAssist *selected);

    QHash<const void *, IKCoreObject *> m_known;
    zbase::tv_stdptr<Ears> m_ears;
    std::unique_ptr<Windows> m_windows;
    bool m_isTelling = false, m_isStale = false;
};
