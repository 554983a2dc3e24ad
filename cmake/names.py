"""Names what the texts for those who work on Corvane have in backticks, and nothing in the sources is called."""
import pathlib, re, subprocess, sys

top = pathlib.Path(__file__).resolve().parent.parent
files = subprocess.run(["git", "ls-files"], cwd=top, capture_output=True, text=True).stdout.splitlines() or \
    [str(p.relative_to(top)) for p in top.rglob("*") if p.is_file()]
paths = {"/" + "/".join(parts[:end]) for file in files for parts in [file.split("/")] for end in range(1, len(parts) + 1)}
words = set()
for file in files:
    if re.search(r"\.(cpp|h|cs|ps1|py|cmake|txt|json)$|^(test|corvane)$|^\.ci/", file):
        words.update(re.findall(r"\w+", re.sub(r"(?<!:)//.*", "", (top / file).read_text(errors="replace"))))
missing = []
for text in ("ARCHITECTURE.md", "CONTRIBUTING.md"):
    for name in re.findall(r"`([^`\n]+)`", re.sub(r"^```.*?^```", "", (top / text).read_text(), flags=re.M | re.S)):
        isThere = any(path.endswith("/" + name.strip("/")) for path in paths) or set(re.findall(r"\w+", name)) <= words
        if not isThere:
            missing.append(f"{text}: {name}")
print("\n".join(missing))
sys.exit(bool(missing))
