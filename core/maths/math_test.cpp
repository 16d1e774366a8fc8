/*
 * Tests equations on their way from a typed line to a tree, a layout and the undo list. Most
 * checks reduce an equation to a short string of element names and arguments, so two equations
 * count as equal when structure and letters agree, whatever their properties are. Each formula in
 * the table is typed sign by sign into an editor, converted in one go, and written back to a line
 * and read again, and must give one result each time. The later tests edit a live text box or work
 * on bare fragments, with fixed random seeds, and set limits on the work for long input.
 */
#include "core/base/budget.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/document_for_tests.h"
#include "core/maths/function_edit.h"
#include "core/maths/math_editor.h"
#include "core/maths/math_symbols.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <gtest/gtest.h>

#include <random>

using namespace omath;

namespace {

// Converts a whole UTF-8 line at once, without document, editor or caret. The letters take the
// default text properties, so tests that use it compare structure and not formatting.
Fragment built(const char *line)
{
    return buildUp(QString::fromUtf8(line), zav::KPropertyBagRef(getDefaultTextPropTable()));
}

/// Elements with their arguments: "f(x,y)".
QString shape(const List &list, const QString &text)
{
    // Node positions are indexes into text, so text has to be the string from which the tree was
    // read, from its first character, and not a part cut out of it.
    QString out;
    for (const Node &node : list.nodes) {
        // Types from FunctionRun on are plain letters without arguments. They are copied as they
        // stand, so a lost or doubled letter shows up in a comparison just as a wrong element
        // does.
        if (node.type >= FunctionRun) {
            out += text.mid(node.start, node.end - node.start);
            continue;
        }
        // The element's name goes in without its properties: "[0,1)" and a pair of round brackets
        // both give d{...}, and a hat and an arrow both give acc{...}. A test that cares about a
        // property has to look at it by other means.
        out += node.structure.element + QLatin1Char('{');
        // An empty argument keeps its comma. A root without a degree reads rad{,2}, and a sum
        // without an upper limit starts with nary{i,, so a missing argument can't pass for its
        // neighbour.
        for (size_t i = 0; i < node.arguments.size(); ++i)
            out += (i ? QStringLiteral(",") : QString()) + shape(node.arguments[i], text);
        out += QLatin1Char('}');
    }
    return out;
}

/// A text box in a document with undo.
struct TextBox {
    // The box and its two letters come into being within one step, the first on the undo list. A
    // test that undoes until one step is left gets back to this state.
    TextBox()
    {
        TestStep step(*document);
        frame = document->add(drawing::ShapeRect, { 0, 0, 4e6, 2e6 })->makeTextFrame();
        const QString text = QStringLiteral("ab");
        frame->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), 2, nullptr, 0);
    }
    // The box holds a reference to the document and gives it back here. Tests declare editors and
    // steps after the box, so these are destroyed first, while the document is still there.
    ~TextBox() { document->decRef(); }
    // Gives the text with the shape of each equation in angle brackets, as in "a<f{x,y}>b". The
    // brackets show on which side of an equation's border a letter ended up.
    QString shown()
    {
        AbstractTextStream *stream = frame->textstream();
        QString out;
        int at = 0;
        // The loop needs the ranges in text order and without overlap, since at moves forwards
        // from the end of one equation to the start of the next.
        for (const TxBeanGCPRange &equation : frame->mathMgr()->equations()) {
            // The tree has positions in the whole stream, so shape() gets the whole text here and
            // not the equation's part of it.
            out += stream->text(at, equation.start - at) + QLatin1Char('<')
                + shape(frame->mathMgr()->tree(equation), stream->text()) + QLatin1Char('>');
            at = equation.end();
        }
        // The stream is one character longer than what was put in, because of its closing
        // paragraph mark. The 1 keeps that mark out of the result.
        return out + stream->text(at, stream->GetLength() - 1 - at);
    }
    // The initializer runs before the constructor's body, which needs the document for its step
    // and its shape.
    drawing::TestDocument *document = new drawing::TestDocument;
    drawing::AbstractTextFrame *frame;
};

}

namespace {

/// What an equation becomes while somebody types it.
Fragment typed(const QString &line)
{
    // Everything happens in a document of its own, so one formula can't influence the next. The
    // whole typing is one step.
    TextBox box;
    TestStep step(*box.document);
    MathEditor editor(box.frame);
    TxBeanGCPRange place { 2, 0 };
    // Inserting an empty string after "ab" sets up the equation to type into. What insert() leaves
    // in place decides how the first sign goes in.
    editor.insert(place, QString());
    // From here to the end of the function the insertions count as typing by a user. The
    // preparation above is done before that.
    const TxUserEdit byUser(box.frame->textstream());
    int caret = 2;
    for (const QChar &c : line) {
        // A length left by insert() is a selection. The first sign replaces it, since InsertText
        // gets this length, and then the length is set to 0 so that later signs replace nothing.
        if (place.length) {
            editor.manager()->selectionMoved(place);
        } else {
            // The editor sees each sign before it is in the text, as the sign may finish what
            // stands before the caret. If complete() returns true, the sign is used up: it is not
            // inserted, and the caret is not counted on here.
            if (editor.complete(caret, c))
                continue;
            // The manager hears of the caret before each insertion, so that it can tell whether
            // the sign belongs to the equation.
            editor.manager()->selectionMoved({ caret, 0 });
        }
        // One UTF-16 unit goes in at a time, which is why the caret moves on by exactly one.
        box.frame->textstream()->InsertText(caret, place.length, reinterpret_cast<const WCHAR *>(&c), 1, nullptr, 0);
        place.length = 0;
        ++caret;
    }
    // The end of the paragraph finishes whatever is still open, as a space would. The mark itself
    // isn't inserted.
    editor.complete(caret, QChar(TxParagraphMark));
    // value(0) gives an empty range if no equation is left, where first() would not be allowed.
    // The comparison then fails, but the test goes on.
    const TxBeanGCPRange all = editor.manager()->equations().value(0);
    return editor.read(all);
}

// Lets a fragment be compared directly: its tree and its text are taken from the same fragment, so
// their positions agree. A std::string makes failures readable.
std::string shape(const Fragment &made) { return shape(treeOf(made), textOf(made)).toStdString(); }

/// What people type, and what they mean.
const struct {
    // The line as typed, in UTF-8, and the result in the notation of shape(). For "(a+b)/2c+d" the
    // brackets just group the numerator and vanish, and the denominator goes on to the plus sign:
    // "f{a+b,2c}+d". A space that finishes an operand vanishes too, as in "y=sin x +1". A last
    // space is part of the test, since it is what completes the formula.
    const char *typed, *meant;
} kFormulas[] = {
    { "a/b ", "f{a,b}" },
    { "(a+b)/2c+d", "f{a+b,2c}+d" },
    { "E=mc^2 ", "E=msSup{c,2}" },
    { "y=sin x +1", "y=func{sin,x}+1" },
    { "y=(1+cos x)/2 ", "y=f{1+func{cos,x},2}" },
    { R"(\sqrt(1-sin x) )", "rad{,1-func{sin,x}}" },
    { "e^(i sin x) ", "sSup{e,i func{sin,x}}" },
    { "f(x)/g(x) ", "f{fd{x},gd{x}}" },
    { R"(P(A\cap B)/P(B) )", "f{Pd{A∩B},Pd{B}}" },
    { "n(n+1)/2 ", "f{nd{n+1},2}" },
    { "(a+b)^n =1", "sSup{d{a+b},n}=1" },
    { R"(f(x)={\eqarray(x&x>0@-x&x<0)\close )", "fd{x}=d{eqArr{x&x>0,-x&x<0}}" },
    { R"(f(x)=\left {\eqarray(x&x>0@-x&x<0)\right )", "fd{x}=d{eqArr{x&x>0,-x&x<0}}" },
    { "_6^14 C ", "sPre{6,14,C}" },
    { R"(\sum_(k=1)^n\of k^2 )", "nary{k=1,n,sSup{k,2}}" },
    { R"(\sum_(k=1)^n \of k^2 )", "nary{k=1,n,sSup{k,2}}" },
    { "|x|/2 ", "f{d{x},2}" },
    { R"(|\matrix(1&2@3&4)| )", "d{m{1,2,3,4}}" },
    { "|x-y|<=|x|+|y| ", "d{x-y}≤d{x}+d{y}" },
    { "3,5/2 ", "f{3,5,2}" },
    { "1,000/3 ", "f{1,000,3}" },
    { "2^3^4 ", "sSup{2,sSup{3,4}}" },
    { "e^-x^2 ", "sSup{e,-sSup{x,2}}" },
    { R"-("m/s" )-", "m/s" },
    { R"-(v=5 "m/s" +x)-", "v=5 m/s+x" },
    { R"(1/\omega C )", "f{1,ωC}" },
    { "dU/dt ", "f{dU,dt}" },
    { R"(\partial \rho /\partial t )", "f{∂ρ,∂t}" },
    { R"(F_\mu \nu )", "sSub{F,μν}" },
    { R"(\sum_(i=1)^n x_i +1)", "nary{i=1,n,sSub{x,i}}+1" },
    { R"(\sum_(i=1)^n x_i y_i =0)", "nary{i=1,n,sSub{x,i}sSub{y,i}}=0" },
    { "a^2 +b^2 =c^2 ", "sSup{a,2}+sSup{b,2}=sSup{c,2}" },
    { R"(x=(-b\pm \sqrt(b^2-4ac))/2a )", "x=f{-b±rad{,sSup{b,2}-4ac},2a}" },
    { "sin^2 x +cos^2 x =1", "func{sSup{sin,2},x}+func{sSup{cos,2},x}=1" },
    { "sin x cos x ", "func{sin,x}func{cos,x}" },
    { "sin 2x =2sin x cos x ", "func{sin,2x}=2func{sin,x}func{cos,x}" },
    { R"(lim_(x\to 0) sin x/x =1)", "func{limLow{lim,x→0},f{func{sin,x},x}}=1" },
    { R"(lim_(n\to \infty) (1+1/n)^n =e)", "func{limLow{lim,n→∞},sSup{d{1+f{1,n}},n}}=e" },
    { R"(\int_0^1 x^2 dx =1/3 )", "nary{0,1,sSup{x,2}dx}=f{1,3}" },
    { R"(\int_0^\infty e^-x^2 dx =\sqrt\pi /2 )", "nary{0,∞,sSup{e,-sSup{x,2}}dx}=f{rad{,π},2}" },
    { R"(\int_a^b f(x)dx =F(b)-F(a) )", "nary{a,b,fd{x}dx}=Fd{b}-Fd{a}" },
    { R"(\sum_(n=1)^\infty 1/n^2 =\pi^2 /6 )", "nary{n=1,∞,f{1,sSup{n,2}}}=f{sSup{π,2},6}" },
    { R"(\sum_(i=1)^n(x_i+1) )", "nary{i=1,n,d{sSub{x,i}+1}}" },
    { R"(1/n \sum_(i=1)^n x_i )", "f{1,n}nary{i=1,n,sSub{x,i}}" },
    { R"(1/n\sum_(i=1)^n x_i )", "f{1,n}nary{i=1,n,sSub{x,i}}" },
    { R"(\bar x =1/n \sum_(i=1)^n x_i )", "acc{x}=f{1,n}nary{i=1,n,sSub{x,i}}" },
    { R"(x\bar =1)", "acc{x}=1" },
    { R"((x+y)\bar =1)", "acc{x+y}=1" },
    { R"(v\vec =1)", "acc{v}=1" },
    { "n!/(k!(n-k)!) ", "f{n!,k!d{n-k}!}" },
    { R"((n\atop k) )", "d{f{n,k}}" },
    { "log_2 8 =3", "func{sSub{log,2},8}=3" },
    { "log_10(x) ", "func{sSub{log,10},d{x}}" },
    { "ln x/y ", "f{func{ln,x},y}" },
    { "ln(x)/x ", "f{func{ln,d{x}},x}" },
    { "T_max -T_min ", "sSub{T,max}-sSub{T,min}" },
    { "x_1^2 +x_2^2 ", "sSubSup{x,1,2}+sSubSup{x,2,2}" },
    { "x_(i+1) =x_i -f(x_i)/f'(x_i) ", "sSub{x,i+1}=sSub{x,i}-f{fd{sSub{x,i}},f'd{sSub{x,i}}}" },
    { R"(f'(x)=lim_(h\to 0) (f(x+h)-f(x))/h )", "f'd{x}=func{limLow{lim,h→0},f{fd{x+h}-fd{x},h}}" },
    { R"(\partial ^2 u/\partial x^2 )", "f{sSup{∂,2}u,∂sSup{x,2}}" },
    { "a/b/c ", "f{f{a,b},c}" },
    { "1/2 mv^2 +mgh=E", "f{1,2}msSup{v,2}+mgh=E" },
    { "1/(1+1/(1+x)) ", "f{1,1+f{1,1+x}}" },
    { R"(\sqrt2 )", "rad{,2}" },
    { R"(\sqrt x+1)", "rad{,x}+1" },
    { R"(\sqrt(x^2 +y^2 ) )", "rad{,sSup{x,2}+sSup{y,2}}" },
    { R"(\sqrt(3&x) )", "rad{3,x}" },
    { R"(\cbrt(x) )", "rad{3,x}" },
    { R"(\sqrt(a)/\sqrt(b) )", "f{rad{,a},rad{,b}}" },
    { R"((a\hat +b\hat )/2 )", "f{acc{a}+acc{b},2}" },
    { R"(\matrix(1&2@3&4) )", "m{1,2,3,4}" },
    { R"(A=(\matrix(cos x&-sin x@sin x&cos x)) )", "A=d{m{func{cos,x},-func{sin,x},func{sin,x},func{cos,x}}}" },
    { "{x|x>0} ", "d{x|x>0}" },
    { "P(A|B)=P(B|A)P(A)/P(B) ", "Pd{A|B}=f{Pd{B|A}Pd{A},Pd{B}}" },
    { "f_n(x) ", "sSub{f,n}d{x}" },
    { "f_n (x)/2 ", "f{sSub{f,n}d{x},2}" },
    { "x^2(a+b) ", "sSup{x,2}d{a+b}" },
    { "10^-3 ", "sSup{10,-3}" },
    { "6,02*10^23 ", "6,02*sSup{10,23}" },
    { "H_2 O", "sSub{H,2}O" },
    { "SO_4^(2-) ", "SsSubSup{O,4,2-}" },
    { "Na^+ +Cl^- ", "NsSup{a,+}+CsSup{l,-}" },
    { "F=G (m_1 m_2)/r^2 ", "F=G f{sSub{m,1}sSub{m,2},sSup{r,2}}" },
    { "F=Gm_1 m_2/r^2 ", "F=f{GsSub{m,1}sSub{m,2},sSup{r,2}}" },
    { R"(T=2\pi \sqrt(l/g) )", "T=2πrad{,f{l,g}}" },
    { R"(E=h\nu =hc/\lambda )", "E=hν=f{hc,λ}" },
    { R"(\Delta x\Delta p\ge \hbar /2 )", "ΔxΔp≥f{ℏ,2}" },
    { R"(i\hbar \partial \psi /\partial t =H\psi )", "f{iℏ∂ψ,∂t}=Hψ" },
    { "(V_2-V_1)/(t_2-t_1) ", "f{sSub{V,2}-sSub{V,1},sSub{t,2}-sSub{t,1}}" },
    { R"(\langle x|y\rangle )", "d{x|y}" },
    { R"(\langle x\rangle /2 )", "f{d{x},2}" },
    { R"(\lfloor x/2\rfloor +1)", "d{f{x,2}}+1" },
    { "|x|^2 ", "sSup{d{x},2}" },
    { "|sin x| ", "d{func{sin,x}}" },
    { "|a+b|^2 /2 ", "f{sSup{d{a+b},2},2}" },
    { "F(x)|_a^b ", "Fd{x}sSubSup{|,a,b}" },
    { "F(x)|_a^b =0", "Fd{x}sSubSup{|,a,b}=0" },
    { R"(\overbrace(a+b)^n )", "limUpp{groupChr{a+b},n}" },
    { R"(\underbrace(a+b)_n )", "limLow{groupChr{a+b},n}" },
    { R"(\overbar(a+b) )", "bar{a+b}" },
    { R"(\rect(a+b) )", "borderBox{a+b}" },
    { R"(R=\rho l/A )", "R=f{ρl,A}" },
    { R"(\chi ^2 =\sum_i (O_i-E_i)^2/E_i )", "sSup{χ,2}=nary{i,,f{sSup{d{sSub{O,i}-sSub{E,i}},2},sSub{E,i}}}" },
    { R"(\sigma^2 =1/n \sum_(i=1)^n(x_i-\mu)^2 )", "sSup{σ,2}=f{1,n}nary{i=1,n,sSup{d{sSub{x,i}-μ},2}}" },
    { R"(e^(i\pi )+1=0)", "sSup{e,iπ}+1=0" },
    { "e^x sin x ", "sSup{e,x}func{sin,x}" },
    { "x^2 y/2 ", "f{sSup{x,2}y,2}" },
    { "a_ij b_jk =c_ik ", "sSub{a,ij}sSub{b,jk}=sSub{c,ik}" },
    { R"(R_\mu\nu -1/2 Rg_\mu\nu =0)", "sSub{R,μν}-f{1,2}RsSub{g,μν}=0" },
    { R"(\nabla \cdot E=\rho /\epsilon_0 )", "∇⋅E=f{ρ,sSub{ϵ,0}}" },
    { R"(\nabla^2 \phi =0)", "sSup{∇,2}ϕ=0" },
    { R"(\prod_(k=1)^n k=n!)", "nary{k=1,n,k}=n!" },
    { R"(max_(x\in A) f(x) )", "func{limLow{max,x∈A},fd{x}}" },
    { "min(a,b)/2 ", "f{func{min,d{a,b}},2}" },
    { R"(f(x)=(1/(\sigma \sqrt(2\pi )))e^(-(x-\mu )^2/(2\sigma ^2 )) )", "fd{x}=d{f{1,σrad{,2π}}}sSup{e,-f{sSup{d{x-μ},2},2sSup{σ,2}}}" },
    { R"(f(x)=1/(\sigma\sqrt(2\pi))e^(-(x-\mu)^2/(2\sigma^2)) )", "fd{x}=f{1,d{σrad{,2π}}sSup{e,-f{sSup{d{x-μ},2},2sSup{σ,2}}}}" },
    { "cos2x ", "func{cos,2x}" },
    { R"(sin\theta +1)", "func{sin,θ}+1" },
    { "cos(a+b)=cos a cos b-sin a sin b", "func{cos,d{a+b}}=func{cos,a}func{cos,b}-func{sin,a}func{sin,b}" },
    { "tan x=sin x/cos x ", "func{tan,x}=f{func{sin,x},func{cos,x}}" },
    { "a^n b^n =(ab)^n ", "sSup{a,n}sSup{b,n}=sSup{d{ab},n}" },
    { R"((x+a)^n =\sum_(k=0)^n (n\atop k)x^k a^(n-k) )", "sSup{d{x+a},n}=nary{k=0,n,d{f{n,k}}sSup{x,k}sSup{a,n-k}}" },
    { "y=a_0+a_1 x+a_2 x^2 ", "y=sSub{a,0}+sSub{a,1}x+sSub{a,2}sSup{x,2}" },
    { "[0,1) ", "d{0,1}" },
    { R"(1+1/2+1/4+\dots =2)", "1+f{1,2}+f{1,4}+…=2" },
    { "(a+b)(a-b)/2 ", "f{d{a+b}d{a-b},2}" },
    { "sin^-1 x ", "func{sSup{sin,-1},x}" },
    { "-b/2a ", "-f{b,2a}" },
    { R"-("if " x>0)-", "if x>0" },
    { R"-("speed" =s/t )-", "speed=f{s,t}" },
    { R"(g(x)=\int_0^x f(t)dt )", "gd{x}=nary{0,x,fd{t}dt}" },
    { "k_B T ln 2", "sSub{k,B}T func{ln,2}" },
    { "S=k_B ln W", "S=sSub{k,B}func{ln,W}" },
    { R"(\vec v =1)", "acc{v}=1" },
    { R"(\hat H\psi =E\psi )", "acc{H}ψ=Eψ" },
    { R"(\vec F=m\vec a )", "acc{F}=acc{m}a " },
    { R"(x^\infty y)", "sSup{x,∞}y" },
    { R"(\int_0^\infty  e^-x dx )", "nary{0,∞,sSup{e,-x}dx}" },
    { R"(x/\sqrt(1-v^2/c^2) )", "f{x,rad{,1-f{sSup{v,2},sSup{c,2}}}}" },
    { R"(1/2\pi f)", "f{1,2πf}" },
    { "d/dx x^n =nx^(n-1) ", "f{d,dx}sSup{x,n}=nsSup{x,n-1}" },
    { "d/dx(x^n)=nx^(n-1) ", "f{d,dxd{sSup{x,n}}}=nsSup{x,n-1}" },
    { "a_1,a_2,...,a_n ", "sSub{a,1},sSub{a,2},...,sSub{a,n}" },
    { "f(x,y)=x^2, y=3", "fd{x,y}=sSup{x,2}, y=3" },
    { "x^2, y^2 ", "sSup{x,2}, sSup{y,2}" },
    { "e^(x+1)/2 ", "f{sSup{e,x+1},2}" },
    { "||a||+|b| ", "d{d{a}}+d{b}" },
    { "2|x|+1", "2d{x}+1" },
    { R"(\sum_i \sum_j a_ij =0)", "nary{i,,nary{j,,sSub{a,ij}}}=0" },
    { "(a+b)^2 =a^2 +2ab+b^2 ", "sSup{d{a+b},2}=sSup{a,2}+2ab+sSup{b,2}" },
    { R"(z=re^(i\phi ) )", "z=rsSup{e,iϕ}" },
    { R"(|z|=\sqrt(x^2 +y^2 ) )", "d{z}=rad{,sSup{x,2}+sSup{y,2}}" },
    { R"(lim_(x\to 0)  x^2  +1)", "func{limLow{lim,x→0},sSup{x,2}}+1" },
    { "sin(x)cos(x) ", "func{sin,d{x}}func{cos,d{x}}" },
    { "sin(x)^2 ", "func{sin,sSup{d{x},2}}" },
    { "sin^2(x) ", "func{sSup{sin,2},d{x}}" },
    { "sin^2 (x)/2 ", "f{func{sSup{sin,2},d{x}},2}" },
    { R"(\sin\theta +\cos x =\lim_(n\to\infty) a_n )", "func{sin,θ}+func{cos,x}=func{limLow{lim,n→∞},sSub{a,n}}" },
    { "x^0.5 ", "sSup{x,0.5}" },
    { "100/9.58 ", "f{100,9.58}" },
    { "e^-0,5t +1", "sSup{e,-0,5t}+1" },
    { "a_1.5 x", "sSub{a,1.5}x" },
    { "x^2,y", "sSup{x,2},y" },
    { "y=x^2. ", "y=sSup{x,2}. " },
    { "f(x_1,2) ", "fd{sSub{x,1,2}}" },
    { R"(\int_-\infty ^\infty f(x)dx )", "nary{-∞,∞,fd{x}dx}" },
    { R"(\sum_-\infty ^\infty a_n )", "nary{-∞,∞,sSub{a,n}}" },
    { R"(\int_0 ^1 xdx )", "nary{0,1,xdx}" },
    { R"(\lim_(h\to 0)(f(x+h)-f(x))/h )", "func{limLow{lim,h→0},f{fd{x+h}-fd{x},h}}" },
    { R"(\lim_(n\to\infty)(1+1/n)^n=e)", "func{limLow{lim,n→∞},sSup{d{1+f{1,n}},n}}=e" },
    { "H_2 O->H^+ +OH^- ", "sSub{H,2}O→sSup{H,+}+OsSup{H,-}" },
    { "a/=b, x+-1>=0", "a≠b, x±1≥0" },
    { R"(x/\in A)", "x∉A" },
    { R"(x\not\subset A)", "x⊄A" },
    { R"(|x|=\cases(x&x>=0@-x&x<0) )", "d{x}=d{eqArr{x&x≥0,-x&x<0}}" },
    { R"((a+b)^n=n\choose k )", "sSup{d{a+b},n}=d{f{n,k}}" },
    { R"(\pmatrix(1&2@3&4) )", "d{m{1,2,3,4}}" },
    { R"(\hphantom(x) )", "phant{x}" },
    { R"(\begin a+b\end ^2 )", "sSup{a+b,2}" },
    // As other programs write them.
    { R"(\frac{a}{b}+1)", "f{a,b}+1" },
    { R"(\frac12 x)", "f{1,2}x" },
    { R"(\frac(a)(b) )", "f{a,b}" },
    { R"(x=\frac{-b\pm\sqrt{b^2-4ac}}{2a} )", "x=f{-b±rad{,sSup{b,2}-4ac},2a}" },
    { R"(\sqrt{x^2+1} )", "rad{,sSup{x,2}+1}" },
    { R"(\sqrt[3]{x} )", "rad{3,x}" },
    { R"(x_{n+1}^{2k}=0)", "sSubSup{x,n+1,2k}=0" },
    { R"(\sum_{i=1}^{n} i^2 )", "nary{i=1,n,sSup{i,2}}" },
    { R"(\int_{0}^{\infty}e^{-x}dx=1)", "nary{0,∞,sSup{e,-x}dx}=1" },
    { R"(\lim_{x\to0}\frac{\sin x}{x}=1)", "func{limLow{lim,x→0},f{func{sin,x},x}}=1" },
    { R"(m\vec{a}=\vec{F} )", "macc{a}=acc{F}" },
    { R"(\binom{n}{k}=1)", "d{f{n,k}}=1" },
    { R"(\overline{AB}+x)", "bar{AB}+x" },
    { R"(\{x|x>0\}=A)", "d{x|x>0}=A" },
    { R"(x\in\mathbb{R}+)", "x∈R+" },
    { R"(x=1\text{ if }y=0)", "x=1 if y=0" },
    { R"(\left(\frac{a}{b}\right)^2=1)", "sSup{d{f{a,b}},2}=1" },
    { R"(\begin{pmatrix}1&2\\3&4\end{pmatrix}=A)", "d{m{1,2,3,4}}=A" },
    { R"(f=\begin{cases}x&x>0\\0&x<0\end{cases}+1)", "f=d{eqArr{x&x>0,0&x<0}}+1" },
    // What isn't complete stays, and nothing is lost.
    { "a/", "a/" },
    { "(a+b", "(a+b" },
    { "x^", "x^" },
    { ")(", ")(" },
    { "\\nobody", "\\nobody" },
};

}

TEST(Equations, becomeWhatIsMeant)
{
    // Each formula has to hold in three ways, and the message names the line as typed. EXPECT
    // rather than ASSERT lets the remaining formulas run after a failure.
    for (const auto &formula : kFormulas) {
        const Fragment made = typed(QString::fromUtf8(formula.typed));
        EXPECT_EQ(formula.meant, shape(made)) << formula.typed;
        // Reading the whole line at once must agree with typing it, although typing builds parts
        // up before the rest is known.
        EXPECT_EQ(formula.meant, shape(built(formula.typed))) << formula.typed << " in one go";
        // The typed result is written as a line and read again. That line may differ from what was
        // typed, but it has to mean the same, and the message shows it.
        EXPECT_EQ(formula.meant, shape(buildUp(linearize(made)))) << textOf(linearize(made)).toStdString();
    }
}

namespace {

/// Any equation that the marks can tell.
Fragment randomEquation(std::mt19937 &random, int depth)
{
    // Takes the generator's raw numbers. The standard fixes those of mt19937 for a given seed, so
    // a failing round can be repeated. n must be greater than 0, as it divides.
    const auto pick = [&](int n) { return int(random() % unsigned(n)); };
    const zav::KPropertyBagRef format(getDefaultTextPropTable());
    // Strings together random signs of the given set. Each sign in the set has to be a single
    // UTF-16 unit, since one unit is picked at a time.
    const auto run = [&](const char *signs, int length) {
        Fragment out;
        const QString all = QString::fromUtf8(signs);
        for (int i = 0; i < length; ++i)
            out.append({ all[pick(all.size())], format, false });
        return out;
    };
    Fragment out;
    // A list gets one to three parts, so functions and runs also stand side by side and have to be
    // kept apart in the line.
    for (int part = 0, parts = 1 + pick(3); part < parts; ++part) {
        // At depth 0 there are just runs, which ends the recursion. Above that, one part in three
        // is a run.
        if (!depth || !pick(3)) {
            out += run("xyznk12+-=αβ,", 1 + pick(3));
            continue;
        }
        // Stored structures: the element, then a name=value pair on each further line. An entry
        // that is repeated is picked more often. Each element here must be in the function table,
        // because its information is used below without a check for null.
        static const char *const all[] = { "f", "f", "f\ntype=noBar", "sSup", "sSub", "sSubSup", "rad\ndegHide=1", "rad", "d", "d",
            "d\nbegChr=[\nendChr=]", "d\nbegChr=|\nendChr=|", "d\nbegChr={\nendChr=", "func", "nary\nchr=∑\nlimLoc=undOvr",
            "m\ncolumns=2\nmcs=center*2", "eqArr", "acc\nchr=̂", "bar\npos=top", "borderBox", "sPre" };
        const Structure structure(QString::fromUtf8(all[pick(int(std::size(all)))]));
        QVector<Fragment> arguments;
        const FunctionInfo *info = functionInfo(structure.element);
        // The names that are not null give the number of arguments, for example two for "f" and
        // three for "nary".
        int count = 0;
        for (const char *name : info->arguments)
            count += name != nullptr;
        // Lists have one name for any number of arguments, so the number is chosen here. The
        // matrix gets 4 cells, which with columns=2 makes two full rows.
        if (info->isList)
            count = structure.element == QLatin1String("m") ? 4 : structure.element == QLatin1String("d") ? 1 : 2;
        for (int i = 0; i < count; ++i)
            arguments.append(randomEquation(random, depth - 1));
        // With degHide the degree isn't shown, so it is emptied and the expected shape is
        // rad{,...}.
        if (structure.flag("degHide"))
            arguments[0].clear();
        // The first argument is the function's name. Random signs would hardly be recognized as
        // one when the line is read again, so a known name takes their place.
        if (structure.element == QLatin1String("func"))
            arguments[0] = built(pick(2) ? "sin" : "log");
        out += makeFunction(structure, arguments, format);
    }
    return out;
}

}

TEST(Equations, comeBackFromTheirLine)
{
    // Compares shapes before and after the way through the line. Properties such as the kind of
    // bracket aren't compared, and the message shows the line in between.
    const auto check = [](const Fragment &made) {
        const Fragment line = linearize(made);
        EXPECT_EQ(shape(made), shape(buildUp(line))) << textOf(line).toStdString();
    };
    // The templates offered to users have to survive the same way, in both collections.
    for (const auto *groups : { &equationTemplates(), &structureTemplates() }) {
        for (const TemplateGroup &group : *groups) {
            for (const Template &one : group.templates)
                check(buildUp(one.line, zav::KPropertyBagRef(getDefaultTextPropTable())));
        }
    }
    // The fixed seed gives the same equations on each run. The depth goes through 1, 2 and 3 in
    // turn, a thousand rounds each.
    std::mt19937 random(5);
    for (int round = 0; round < 3000; ++round)
        check(randomEquation(random, 1 + round % 3));
}

TEST(Equations, caretReachesEveryPlace)
{
    for (const char *line : { "x=(-b±√(b^2-4ac))/2a", "∑_(i=1)^n▒x_i^2", "├{█(a&=1@b&=2)┤", "■(1&0@0&1)", "(a)̂+⏞(x+y)+▭(z)" }) {
        const Fragment made = built(line);
        const auto layout = layOut(made, 480, Qt::black, true);
        ASSERT_EQ(1, layout->lineCount());
        const MathBox box = layout->box(0);
        int seen = 0;
        // Walks from the start to the right until nextPosition() answers -1. If a step led back to
        // an earlier place, the loop would not end.
        for (int at = 0; at >= 0; at = layout->nextPosition(at, MoveDirection::Right)) {
            const QRectF caret = layout->caretRect(at);
            // The caret has to stay within the width of the box, with one unit to spare on each
            // side for rounding.
            EXPECT_GE(caret.left(), -1) << line << at;
            EXPECT_LE(caret.left(), box.width + 1) << line << at;
            EXPECT_GE(caret.top(), -box.ascent - 200) << line << at;
            bool after = false;
            // Asks which position lies at the caret's centre, then compares the two carets and not
            // the two positions.
            const QRectF hit = layout->caretRect(layout->positionAt(caret.center(), 0, &after));
            // Some places lie at one point, as before and in a fraction.
            EXPECT_LT(QLineF(hit.center(), caret.center()).length(), 200) << line << at;
            const int next = layout->nextPosition(at, MoveDirection::Right);
            // A step to the right has to be undone by a step to the left. The very first position
            // is left out of this.
            if (next >= 0 && at > 0) {
                EXPECT_EQ(at, layout->nextPosition(next, MoveDirection::Left)) << line;
            }
            ++seen;
        }
        // Marks and joined places may be passed over, so not each character needs a stop. More
        // than two thirds of the length do: for 30 characters, at least 21.
        EXPECT_GT(seen, int(textOf(made).size()) * 2 / 3);
    }
    // From the numerator to the denominator and back.
    const auto fraction = layOut(built("a/b"), 480, Qt::black, true);
    // In the fragment, a mark stands at 0, a at 1, a mark at 2, b at 3 and the last mark at 4. So
    // 1 is the place before a, 3 the place before b, and -1 says that nothing lies below the
    // denominator.
    EXPECT_EQ(3, fraction->nextPosition(1, MoveDirection::Down));
    EXPECT_EQ(1, fraction->nextPosition(3, MoveDirection::Up));
    EXPECT_EQ(-1, fraction->nextPosition(3, MoveDirection::Down));
}

TEST(Equations, editsKeepThemWholeAndUndoBringsThemBack)
{
    TextBox box;
    MathEditor editor(box.frame);
    TxBeanGCPRange caret { 1, 0 };
    {
        TestStep step(*box.document);
        EXPECT_EQ(S_OK, editor.insert(caret, QStringLiteral("x/y")));
    }
    EXPECT_EQ("a<f{x,y}>b", box.shown().toStdString());
    // Each call is a step of its own, so that a single Undo takes back one insertion and no more.
    const auto type = [&](int at, const char *text) {
        TestStep step(*box.document);
        const TxUserEdit byUser(box.frame->textstream());
        const QString typed = QString::fromUtf8(text);
        box.frame->textstream()->InsertText(at, 0, reinterpret_cast<const WCHAR *>(typed.utf16()), typed.size(), nullptr, 0);
    };
    // Without an equation being edited, text at its border goes beside it. The text is now a,
    // mark, x, mark, y, mark, b, and position 3 lies between x and the mark that ends the
    // numerator.
    editor.manager()->LeaveEdit();
    type(3, "2"); // in the numerator
    EXPECT_EQ("a<f{x2,y}>b", box.shown().toStdString());
    type(1, "1"); // beside it
    type(8, "3");
    EXPECT_EQ("a1<f{x2,y}>3b", box.shown().toStdString());
    // Takes back the 3 that went outside. The same letter at the same position 8 then goes inside,
    // because EnterEdit() has made the equation the one being edited.
    box.document->tool->Undo(0, 1);
    editor.manager()->EnterEdit(8);
    type(8, "3"); // at its end, by somebody who writes it
    EXPECT_EQ("a1<f{x2,y}3>b", box.shown().toStdString());

    // A mark is never lost alone.
    const struct {
        // The equation now covers 2 to 9. {3,1} is the x alone and stays. {2,1} and {4,2} touch a
        // mark and grow to the fraction, 2 to 8. {0,3} and {5,5} reach out of the equation, so
        // they take in all of it, with the 3 at 8.
        int start, length, wantedStart, wantedLength;
    } ranges[] = { { 3, 1, 3, 1 }, { 2, 1, 2, 6 }, { 4, 2, 2, 6 }, { 0, 3, 0, 9 }, { 5, 5, 2, 8 } };
    for (const auto &r : ranges) {
        const TxBeanGCPRange whole = box.frame->textstream()->integralRange({ r.start, r.length });
        EXPECT_EQ(r.wantedStart, whole.start) << r.start;
        EXPECT_EQ(r.wantedLength, whole.length) << r.start;
    }
    // Stops at the step of the TextBox constructor, which made the box itself.
    while (box.document->tool->GetUndoCount() > 1)
        box.document->tool->Undo(0, 1);
    EXPECT_EQ("ab", box.shown().toStdString());
}

// Programs that write equations from their source name all columns that it had room for.
TEST(Equations, matricesWithNamesForMoreColumnsGrowByOne)
{
    TextBox box;
    TestStep step(*box.document);
    MathEditor editor(box.frame);
    TxBeanGCPRange caret { 1, 0 };
    ASSERT_EQ(S_OK, editor.insert(caret, QStringLiteral("\\matrix(1&2@3&4)")));
    // Reads the tree anew on each call, since an edit changes the stored structure and may move
    // positions. A List from before an edit describes the old text.
    const auto tree = [&] { return box.frame->mathMgr()->tree(box.frame->mathMgr()->equations().first()); };
    const List before = tree();
    // Names five columns for a matrix that has two.
    FunctionEdit { editor, before.nodes.front(), 0 }.set("mcs", QStringLiteral("left*1,center*4"));
    const List named = tree();
    // The edit gets the node that was read after the change, so it works with the long list of
    // names. Two columns have to become three, not six.
    EXPECT_EQ(S_OK, (FunctionEdit { editor, named.nodes.front(), 0 }.insertColumn(1)));
    EXPECT_EQ(3, tree().nodes.front().columns());
}

TEST(Equations, keepTheirFormWhenTheirRunsAreFormattedOneByOne)
{
    TextBox box;
    MathEditor editor(box.frame);
    TxBeanGCPRange place { 1, 0 };
    TestStep step(*box.document);
    ASSERT_EQ(S_OK, editor.insert(place, QStringLiteral("v=1/n R^(2/3) √S")));
    const std::string before = box.shown().toStdString();
    // The target is all text of the box, so its runs include those inside the equation.
    const TextTarget all({ wholeText(box.frame) });
    const auto sizes = [&] {
        std::vector<int> sizes;
        all.readRuns([&](IKTextFont *font, const TextPiece &run) {
            int size = 0;
            font->GetSize(&size);
            // One entry for each character, not for each run. The comparison then doesn't depend
            // on how the text is split into runs.
            sizes.insert(sizes.end(), size_t(run.length()), size);
            return S_OK;
        });
        return sizes;
    };
    // Each run gets another size, and none takes that of its neighbour.
    std::vector<int> given;
    all.changeRuns([&](IKTextFont *font, const TextPiece &run) {
        // The size follows from the number of characters before the run. If the first run has 3
        // characters, it gets 200 and the next one 260, so no two runs that hold text get the same
        // size.
        const int size = 200 + 20 * int(given.size());
        given.insert(given.end(), size_t(run.length()), size);
        return font->SetSize(size);
    });
    // New sizes must leave the marks and the structure alone.
    EXPECT_EQ(before, box.shown().toStdString());
    // Gives both vectors one length, so that the comparison is about the sizes and not about how
    // far each walk counts at the end of the text.
    given.resize(sizes().size());
    EXPECT_EQ(given, sizes());
}

// Each piece looked for equations through all that follow.
TEST(Equations, areNotSoughtAnewWhereverALongTextGrows)
{
    constexpr int Paragraphs = 40000;
    TextBox box;
    TestStep step(*box.document);
    // Five characters for each paragraph make 200000 in all, and none of them is a mark, so no
    // equation may be found.
    const QString text = QStringLiteral("word\r").repeated(Paragraphs);
    box.frame->textstream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    EXPECT_TRUE(box.frame->mathMgr()->equations().isEmpty());
    int runs = 0;
    const WorkingTime time;
    // The size alternates between 401 and 400, so neighbouring runs differ and can't be joined
    // into one.
    TextTarget({ wholeText(box.frame) }).changeRuns([&](IKTextFont *font, const TextPiece &) { return font->SetSize(400 + ++runs % 2); });
    EXPECT_LT(time.milliseconds(), 3000);
    // At least one run for each paragraph shows that the time was measured over the full work.
    EXPECT_LE(Paragraphs, runs);
}

TEST(Equations, damagedOnesNeitherHurtNorHang)
{
    std::mt19937 random(7);
    // The marks themselves are among the signs, so the damage also makes functions that begin
    // without an end and ends without a beginning.
    const QString signs = QStringLiteral("x+/^_()√∑▒&@■ ") + QChar(StartMark) + QChar(EndMark);
    for (int round = 0; round < 400; ++round) {
        Fragment made = built("√(a/b)+■(1&0@0&1)^2");
        // Up to six characters are removed or replaced. The check for an empty fragment comes
        // first, since its size is the divisor below.
        for (int i = 0; i < 6 && !made.isEmpty(); ++i) {
            const int at = int(random() % unsigned(made.size()));
            if (random() % 2)
                made.remove(at);
            else
                made[at].character = signs[int(random() % unsigned(signs.size()))];
        }
        const auto layout = layOut(made, 400, Qt::black, random() % 2);
        // There is no right form for a damaged equation. It has to give at least one line, and the
        // calls have to come back.
        EXPECT_GE(layout->lineCount(), 1);
        textOf(linearize(buildUp(made)));
    }
    // Signs that wait for an operand or a closing bracket, 20000 times over. "(√" alone opens
    // 20000 brackets that are never closed. The results aren't looked at, as the point is that the
    // calls return.
    for (const char *sign : { "(√", "∑_1", "sin ", "x/(", "√", "⏞(", "_1^2 " })
        buildUp(QString::fromUtf8(sign).repeated(20000), zav::KPropertyBagRef(getDefaultTextPropTable()));
    // Each bracket is a script of nothing.
    buildUp(QStringLiteral("_(").repeated(40) + QString(40, QLatin1Char(')')), zav::KPropertyBagRef(getDefaultTextPropTable()));
}

// Once each of them asked all before it, and those asked again.
TEST(Equations, longRowsOfFractionsAreWrittenInTime)
{
    // The row is built before the counter is read, so the limit below doesn't include its
    // building.
    const Fragment row = built(QByteArray("a/b ").repeated(10000).constData());
    const double before = Budget::worked();
    const QString line = textOf(linearize(row));
    // One slash for each fraction shows that none was lost on the way.
    EXPECT_EQ(10000, line.count('/'));
    QByteArray nested = "a";
    // Each round wraps the last result and adds two slashes, first giving "(xa/b c/d)". After 25
    // rounds there are 50, and the "/b" at the end makes 51.
    for (int i = 0; i < 25; ++i)
        nested = "(x" + nested + "/b c/d)";
    EXPECT_EQ(51, textOf(linearize(built((nested + "/b").constData()))).count('/'));
    // Covers writing both lines as well as building the nested one.
    EXPECT_LT(Budget::worked() - before, 2);
}
