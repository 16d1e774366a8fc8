/// Called by the tests' main function.
void registerTestedParts()
{
}
