#pragma once
#include "core/base/notify_sink.h"

#include <QHash>

namespace core_edit_locker {

/// What those who work in a document for its user want to have locked. Whoever never said anything wants nothing.
struct IEditLockCluster {
    virtual ~IEditLockCluster() = default;
    // 0: saving is locked with the rest. The others belong to add-ons.
    virtual bool getFlag0(IKDocument *document) = 0;
    virtual void setFlag0(IKDocument *document, bool on) = 0;
    virtual bool getFlag1(IKDocument *document) = 0;
    virtual void setFlag1(IKDocument *document, bool on) = 0;
    virtual bool getFlag2(IKDocument *document) = 0;
    virtual void setFlag2(IKDocument *document, bool on) = 0;
    virtual bool getFlag3(IKDocument *document) = 0;
    virtual void setFlag3(IKDocument *document, bool on) = 0;
};

}

/// One for the program; forgets documents that are closed.
class VynEditLockCluster final : public core_edit_locker::IEditLockCluster, private KxDocumentsCoreNotify {
public:
    explicit VynEditLockCluster(IKCoreObject *documents)
        : KxDocumentsCoreNotify(documents, nullptr)
    {
    }
    bool getFlag0(IKDocument *document) override { return flag(document, 0); }
    void setFlag0(IKDocument *document, bool on) override { setFlag(document, 0, on); }
    bool getFlag1(IKDocument *document) override { return flag(document, 1); }
    void setFlag1(IKDocument *document, bool on) override { setFlag(document, 1, on); }
    bool getFlag2(IKDocument *document) override { return flag(document, 2); }
    void setFlag2(IKDocument *document, bool on) override { setFlag(document, 2, on); }
    bool getFlag3(IKDocument *document) override { return flag(document, 3); }
    void setFlag3(IKDocument *document, bool on) override { setFlag(document, 3, on); }

private:
    bool flag(IKDocument *document, int number) const { return m_flags.value(document) >> number & 1; }
    void setFlag(IKDocument *document, int number, bool on)
    {
        if (document)
            m_flags[document] = (m_flags[document] & ~(1u << number)) | uint32_t(on) << number;
    }
    bool removeDocumentNotify(IKDocument *document, zavNotify *) override
    {
        m_flags.remove(document);
        return true;
    }

    QHash<IKDocument *, uint32_t> m_flags;
};
