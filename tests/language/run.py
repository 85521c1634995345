#!/usr/bin/env python3
"""Runs the language tests: small programs that say beside each line what it prints.

    print(1 + 2)            // expect: 3
    return "done"           // value: done
    nothing.x               // error: part of the error text

Every program runs four times, from source and from its compiled form, on the fast and on the plain machine, and all
four must agree in output, value and error text. Expectations count in the order in which they stand; a line that prints
more than once is followed by lines that hold only a comment. A line `// ---` begins another program in the same file,
which is how a file lists many programs that end in an error. In docs/language.md each example is a program.

    run.py QUELBA [FILE or part of a file name]...
"""
import concurrent.futures
import pathlib
import re
import subprocess
import sys
import tempfile

HERE = pathlib.Path(__file__).resolve().parent
EXPECTATION = re.compile(r"// (expect|value|error):(?: (.*))?$")
TIME_LIMIT = 60


def programs(path):
    """Yields (first line number, source). The source is padded so that its line numbers are those of the file."""
    start, lines = 0, path.read_text(encoding="utf-8").split("\n")
    page = path.suffix == ".md"
    end = "```" if page else "// ---"
    for count, number in enumerate(i for i, line in enumerate(lines + [end]) if line.startswith(end)):
        body = lines[start:number]
        if any(text.strip() for text in body) and (not page or count % 2):
            yield start + 1, "\n" * start + "\n".join(body)
        start = number + 1


def expectations(source):
    found = {"expect": [], "value": [], "error": []}
    for line in source.split("\n"):
        if match := EXPECTATION.search(line):
            found[match[1]].append((match[2] or "").rstrip())
    return found


def run(quelba, directory, *arguments):
    done = subprocess.run([quelba, *map(str, arguments)], cwd=directory, capture_output=True, timeout=TIME_LIMIT)
    return done.returncode, done.stdout.decode("utf-8", "replace"), done.stderr.decode("utf-8", "replace")


def check(quelba, path, source):
    """Returns what is wrong with one program, or nothing."""
    wanted = expectations(source)
    with tempfile.TemporaryDirectory() as folder:
        script = pathlib.Path(folder) / path.name
        compiled = script.with_suffix(".compiled")
        script.write_text(source, encoding="utf-8")
        results = {
            "fast": run(quelba, path.parent, "--value", script),
            "plain": run(quelba, path.parent, "--value", "--plain", script),
        }
        status, _, message = run(quelba, path.parent, "--compile", compiled, script)
        if status == 0:
            results["compiled, fast"] = run(quelba, path.parent, "--value", compiled)
            results["compiled, plain"] = run(quelba, path.parent, "--value", "--plain", compiled)
        else:
            results["--compile"] = (status, results["plain"][1], message)

    status, output, message = results["plain"]
    for name, result in results.items():
        if result != results["plain"]:
            return f"[{name}] and [plain] differ:\n{show(result)}\n--- plain:\n{show(results['plain'])}"
    if status not in (0, 1):
        return f"ended with status {status}\n{show(results['plain'])}"
    if (status == 1) != bool(wanted["error"]):
        return f"{'failed' if status else 'an error was expected'}\n{show(results['plain'])}"
    for part in wanted["error"]:
        if part not in message:
            return f"the error lacks: {part}\n{message}"

    printed = output.split("\n")[:-1]
    if status == 0:
        value = next(i for i in reversed(range(len(printed))) if printed[i].startswith("=> "))
        result, printed = "\n".join(printed[value:])[3:], printed[:value]
        if wanted["value"] and wanted["value"] != [result]:
            return f"value {result!r}, expected {wanted['value'][0]!r}"
    printed = [line.rstrip() for line in printed]
    for number, (got, want) in enumerate(zip(printed, wanted["expect"])):
        if got != want:
            return f"line {number + 1} of the output is {got!r}, expected {want!r}"
    if len(printed) != len(wanted["expect"]):
        return f"{len(printed)} lines printed, {len(wanted['expect'])} expected\n{output}"
    return None


def show(result):
    return f"status {result[0]}\n{result[1]}{result[2]}".rstrip()


def main():
    quelba, parts = str(pathlib.Path(sys.argv[1]).resolve()), sys.argv[2:]
    files = [p for p in sorted(HERE.rglob("*.script")) if p.parent.name != "modules"]
    files.append(HERE.parent.parent / "docs/language.md")
    if parts:
        files = [p for p in files if any(part in str(p) for part in parts)]
    cases = [(path, line, source) for path in files for line, source in programs(path)]
    if not cases:
        sys.exit("no language tests found")
    failures = 0
    with concurrent.futures.ThreadPoolExecutor(max_workers=4) as pool:
        jobs = [pool.submit(check, quelba, path, source) for path, _, source in cases]
        for (path, line, _), job in zip(cases, jobs):
            try:
                problem = job.result()
            except subprocess.TimeoutExpired:
                problem = f"still running after {TIME_LIMIT} seconds"
            if problem:
                failures += 1
                print(f"{path.relative_to(HERE.parent.parent)}:{line}: {problem}\n")
    print(f"{len(cases) - failures} of {len(cases)} programs passed")
    sys.exit(1 if failures else 0)


if __name__ == "__main__":
    main()
