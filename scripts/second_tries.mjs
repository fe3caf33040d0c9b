/** Names the tests that passed only at a second try, and prints nothing when there is none. */
export default class SecondTries {
  onTestRunEnd(files) {
    const tests = files.flatMap((file) => [...file.children.allTests()]);
    const late = tests.filter((test) => test.diagnostic()?.flaky);
    for (const { module, fullName } of late) {
      console.log(`Passed only at the second try: ${module.relativeModuleId} > ${fullName}`);
    }
  }
}
