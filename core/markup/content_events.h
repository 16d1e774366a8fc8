#pragma once
// Documents as a stream of elements with numbered tags and attributes: how old formats are read and written.
#include "core/base/variant.h"

struct tagFILTERMEDIUM;

/// Answers questions of a filter while it works, and hears how it goes.
struct IKFilterEventNotify : IUnknown {
    enum Event : uint32_t {
        OpenPassword = 0, ///< argument: how often it was asked before; value: the password as VT_BSTR
        ModifyPassword = 1,
        FatalMessage = 0x12,
        KeepOwnStorage = 0x0B, ///< as KeepStorage; argument: 0 to 2, which part of the file it is
        KeepStorage = 0x0C, ///< value: an object with a part of the file, for whoever reads on
        Storage = 0x0D, ///< out: the last one that was kept
        HostState = 0x1E, ///< out: 1 while a file is opened or saved; keeps the type of the value
        Message = 0x1F,
        ProgramTag = 0x32, ///< out: "VYN"
        MayAsk = 0x46, ///< out: VT_BOOL, whether there is somebody who sees messages and questions
        Extension = 0x4A, ///< out: of the format, with its point
        FirstPagesReady = 0x4B, ///< the document can be shown while the rest loads
        Progress = 99, ///< argument: percent of the whole work
        ProgressOver = 100, ///< argument: not 0 when all is done
        KeepFirstFlag = 0x55, ///< two for whoever reads the file: VT_BOOL
        FirstFlag = 0x56,
        KeepSecondFlag = 0x59,
        SecondFlag = 0x5A,
        ErrorCode = 0x60, ///< argument: what went wrong. People are asked once for each whether to go on
        ErrorReply = 0x61, ///< out: 0 to go on, else IoStoppedByUser; E_FAIL before anybody was asked
        DocumentKey = 0x202, ///< out: VT_BSTR, of a document that this program has open and reads again
        Question = 0x201, ///< value: VT_BSTR. S_OK: yes
        WantsAll = 0x203, ///< out: VT_BOOL, whether people want the whole file, however much it holds
        Shortened = 0x204, ///< nobody wanted all, and the file holds more than what is there now. Who doesn't take it gets a message
        Damage = 0x200, ///< what could be read is there; value: the rest as VT_BSTR. Who doesn't take it gets a message
    };
    /// `value` may be null. IoStoppedByUser ends the work.
    virtual HRESULT onEvent(uint32_t event, ZVALUE argument, VARIANT *value) = 0;
};
Z_IID(IKFilterEventNotify, "A18C6279-AFFF-4262-9C98-EF58EB8046B0")

/// What writers and readers ask and tell while they work on a thread of their own.
struct IBreakIO : IUnknown {
    virtual BOOL IsCancelled() = 0; ///< then they stop with IoStoppedByUser
    /// Opens the next of three phases, which take 30, 10 and 60 % of the time. `count` steps make it up; 0 when it is done
    /// at once. S_FALSE when all three are over.
    virtual HRESULT AddProgressTotal(uint64_t count) = 0;
    virtual HRESULT StepProgress(uint64_t amount) = 0; ///< in millionths of all; 0: one step of the phase
    virtual void SetProgressPercent(uint64_t percent) = 0; ///< of all; never goes back
};
Z_IID(IBreakIO, "4369E057-5C38-4469-8ABC-B03CA635A37D")

/// The attributes of one element; complete before it is handed over. Receivers copy what they keep.
struct IKAttributes : IUnknown {
    virtual LONG GetCount() = 0;
    /// IoNoAttribute past the end.
    virtual HRESULT GetAt(LONG index, uint32_t *id, const VARIANT **value) = 0;
    /// The first with that id; its index, or -1. `value` may be null.
    virtual LONG Find(uint32_t id, const VARIANT **value) = 0;
};
Z_NAMED_IID(IKAttributes)

/// Receives a document: StartDocument, elements, EndDocument. An element's attributes come right after its start.
struct IKContentHandler : IUnknown {
    virtual HRESULT StartElement(uint32_t tag) = 0;
    virtual HRESULT AddAttributes(IKAttributes *attributes) = 0;
    virtual HRESULT AddValue(const VARIANT *value) = 0;
    virtual HRESULT EndElement(uint32_t tag) = 0;
    virtual HRESULT StartDocument(ZVALUE reserved) = 0;
    virtual HRESULT EndDocument(BOOL failed) = 0;
};
Z_IID(IKContentHandler, "387A2745-EA5E-42C1-AA66-565F4F071060")

constexpr HRESULT IoNoAttribute = HRESULT(0xFFF10001);

/// Tells a document to a handler. Stops at the first negative answer and returns it.
struct IKContentSource : IUnknown {
    virtual HRESULT Translate(IKContentHandler *handler) = 0;
};
Z_IID(IKContentSource, "A890C831-2F35-43B9-A764-D48CC94397D9")

/// What importers and exporters are made as: first they get their medium.
struct IKFilterMediaInit : IUnknown {
    virtual HRESULT initMedium(tagFILTERMEDIUM *medium, uint32_t flags) = 0;
};
Z_NAMED_IID(IKFilterMediaInit)
