// What scripts of tests say of values; follows each of them when it runs.
function same(actual, expected, what) {
    if (String(actual) !== String(expected))
        throw new Error("wrong " + what + ": “" + actual + "”, not “" + expected + "”");
}
/// Gives what the error said.
function fails(action, what = action) {
    try {
        action();
    } catch (error) {
        return error.message;
    }
    throw new Error("should have failed: " + what);
}
