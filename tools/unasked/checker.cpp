// Follows each path through a function: tells where it uses a pointer that may be null, or reads a place of a list, without having asked before.
#include <clang/Lex/Lexer.h>
#include <clang/StaticAnalyzer/Core/BugReporter/BugType.h>
#include <clang/StaticAnalyzer/Core/Checker.h>
#include <clang/StaticAnalyzer/Core/PathSensitive/CallEvent.h>
#include <clang/StaticAnalyzer/Core/PathSensitive/CheckerContext.h>
#include <clang/StaticAnalyzer/Frontend/CheckerRegistry.h>

#include <cstdlib>
#include <fstream>
#include <set>
#include <string>
#include <vector>

using namespace clang;
using namespace ento;

// Warns about two habits along each analyzed path, with one set in the program state for each.
// Results of functions named in a file enter MaybeNull after the call; a dereference or an arrow
// looks them up there. A list enters AskedLists by the hash of its source text when it is handed
// to a plain function or used other than by a read; a read without that entry is reported. Both
// kinds of report end in tell(), which lets the path go on with the point settled.
REGISTER_SET_WITH_PROGRAMSTATE(MaybeNull, SymbolRef)
/// What the source calls them: two calls of one function are the same list here.
REGISTER_SET_WITH_PROGRAMSTATE(AskedLists, unsigned)

namespace {

// What is learned on a path belongs in the program state, not in members: one object serves every
// path, and the callbacks are const.
class Unasked : public Checker<check::PostCall, check::PreStmt<MemberExpr>, check::PreStmt<UnaryOperator>, check::PreStmt<CallExpr>, check::DeadSymbols> {
public:
    // Names are separated by white space. If the file can't be read the set stays empty, and only
    // reads of lists are reported.
    Unasked()
    {
        std::ifstream file(std::getenv("UNASKED_NAMES"));
        for (std::string name; file >> name;)
            m_returnNull.insert(name);
    }

    // Functions are matched by bare name, without class or namespace, so methods of different
    // classes that share a listed name all count.
    void checkPostCall(const CallEvent &call, CheckerContext &c) const
    {
        const auto *function = dyn_cast_or_null<NamedDecl>(call.getDecl());
        if (!function || !call.getResultType()->isPointerType() || !function->getDeclName().isIdentifier() || !m_returnNull.count(function->getNameAsString()))
            return;
        // A result the analyzer knows exactly, such as a constant null, has no symbol and isn't
        // tracked.
        if (const SymbolRef pointer = call.getReturnValue().getAsLocSymbol())
            c.addTransition(c.getState()->add<MaybeNull>(pointer));
    }
    void checkPreStmt(const MemberExpr *member, CheckerContext &c) const
    {
        if (member->isArrow())
            usePointer(member->getBase(), c);
    }
    void checkPreStmt(const UnaryOperator *use, CheckerContext &c) const
    {
        if (use->getOpcode() == UO_Deref)
            usePointer(use->getSubExpr(), c);
    }
    // For items.first() or items[0] the list is read; any other method or operator on it, such as
    // items.isEmpty() or items.append(x), counts as asking.
    void checkPreStmt(const CallExpr *call, CheckerContext &c) const
    {
        const auto *member = dyn_cast<CXXMemberCallExpr>(call);
        const auto *sign = dyn_cast<CXXOperatorCallExpr>(call);
        if (const Expr *list = member ? member->getImplicitObjectArgument() : sign && sign->getNumArgs() ? sign->getArg(0) : nullptr; list && isList(list)) {
            static const std::set<std::string> reads { "first", "last", "front", "back", "constFirst", "constLast", "takeFirst", "takeLast", "removeFirst", "removeLast", "pop_back", "pop_front", "at", "takeAt" };
            const CXXMethodDecl *method = member ? member->getMethodDecl() : nullptr;
            const bool isNamed = method && method->getDeclName().isIdentifier();
            const bool isRead = sign ? sign->getOperator() == OO_Subscript : isNamed && reads.count(method->getNameAsString());
            return isRead ? readList(list, c) : ask({ list }, c);
        }
        // A function that gets the list may look at its size itself, so all lists among the
        // arguments count as asked. Arguments of methods and operators don't.
        if (!member && !sign)
            ask({ call->arg_begin(), call->arg_end() }, c);
    }
    // Forgets pointers that the path can no longer reach. AskedLists holds hashes instead of
    // symbols, so its entries stay until the path ends.
    void checkDeadSymbols(SymbolReaper &reaper, CheckerContext &c) const
    {
        ProgramStateRef state = c.getState();
        for (const SymbolRef pointer : state->get<MaybeNull>())
            state = reaper.isDead(pointer) ? state->remove<MaybeNull>(pointer) : state;
        c.addTransition(state);
    }

private:
    // Parentheses are dropped first, so (items) and items are the same list, while this->items is
    // another. If two texts share a hash, the second merely counts as asked.
    static unsigned nameOf(const Expr *list, CheckerContext &c)
    {
        const auto range = CharSourceRange::getTokenRange(list->IgnoreParenImpCasts()->getSourceRange());
        return unsigned(llvm::hash_value(Lexer::getSourceText(range, c.getSourceManager(), c.getLangOpts())));
    }
    static bool isList(const Expr *value)
    {
        static const std::set<std::string> lists { "vector", "deque", "list", "basic_string", "QVector", "QList", "QStringList", "QByteArrayList", "QString", "QByteArray", "QVarLengthArray", "QPolygonF", "QStack", "QQueue" };
        QualType type = value->IgnoreParenImpCasts()->getType().getNonReferenceType();
        // Takes pointers too, for calls like list->first(). The record is found through type
        // aliases: a std::string arrives here as basic_string.
        const CXXRecordDecl *record = (type->isPointerType() ? type->getPointeeType() : type)->getAsCXXRecordDecl();
        return record && lists.count(record->getNameAsString());
    }
    static void ask(const std::vector<const Expr *> &values, CheckerContext &c)
    {
        ProgramStateRef state = c.getState();
        for (const Expr *value : values)
            state = isList(value) ? state->add<AskedLists>(nameOf(value, c)) : state;
        c.addTransition(state);
    }
    void readList(const Expr *list, CheckerContext &c) const
    {
        // The list is marked as asked along with the report, so later reads of it on this path
        // stay quiet.
        if (!c.getState()->contains<AskedLists>(nameOf(list, c)))
            tell("its size is unasked", list, c.getState()->add<AskedLists>(nameOf(list, c)), c);
    }
    void usePointer(const Expr *pointer, CheckerContext &c) const
    {
        const SVal value = c.getSVal(pointer);
        // Only symbols that checkPostCall() noted go further. This also keeps undefined values,
        // which have no symbol, away from the cast below.
        const SymbolRef known = value.getAsLocSymbol();
        if (!known || !c.getState()->contains<MaybeNull>(known))
            return;
        // Splits the state by whether the pointer is set. After "if (!p) return;" only the first
        // half remains possible, and nothing is reported.
        const auto [there, null] = c.getState()->assume(value.castAs<DefinedOrUnknownSVal>());
        // Both halves are possible, so nobody has tested the pointer on this path. It goes on as
        // not null and untracked, which keeps the next use from being reported again.
        if (there && null)
            tell("may be null", pointer, there->remove<MaybeNull>(known), c);
    }
    void tell(const char *what, const Expr *where, ProgramStateRef after, CheckerContext &c) const
    {
        // The node isn't fatal, so the analysis continues from the state given in after. None is
        // returned if this point was already reached with the same state; then there is nothing
        // new to tell.
        if (ExplodedNode *node = c.generateNonFatalErrorNode(after)) {
            auto report = std::make_unique<PathSensitiveBugReport>(m_fault, what, node);
            report->addRange(where->getSourceRange());
            c.emitReport(std::move(report));
        }
    }

    std::set<std::string> m_returnNull; ///< functions
    const BugType m_fault { this, "Unasked", "Unasked" };
};

}

// Clang looks up this function and the version string below by their plain C names when it loads
// the plugin. The checker runs only if it is enabled as own.Unasked.
extern "C" void clang_registerCheckers(CheckerRegistry &registry) { registry.addChecker<Unasked>("own.Unasked", "", ""); }
// Must equal the version of the clang that loads the plugin, or its checkers are not registered;
// build it against that clang's headers.
extern "C" const char clang_analyzerAPIVersionString[] = CLANG_ANALYZER_API_VERSION_STRING;
