#!/usr/bin/env bash
# Renews the guide: its pictures, then the PDF that the help menu opens. --text leaves the pictures.
[ "${1:-}" = --text ] || "$(dirname "$0")/screenshots.sh"
source "$(dirname "$0")/prepare.sh"
installPackages scripts/guide-packages.txt

# A link to another of our texts leads nowhere from a PDF, and each chapter needs an anchor.
text=$(cmark-gfm --extension table docs/guide.md | sed -E \
    -e 's|<a href="([^":]*\.md)">([^<]*)</a>|<em>\2</em> (<code>\1</code>, beside this guide)|g' \
    -e 's|<h2>(.*)</h2>|<h2 id="\1">\1</h2>|')
chapters=$(sed -nE 's|<h2 id="(.*)">.*|<li><a href="#\1">\1</a></li>|p' <<<"$text")
title=$(sed -nE 's|<h1>(.*)</h1>|\1|p' <<<"$text")

guide="data/Vantor-1.data/Documentation/Vantor user guide.pdf"
weasyprint --stylesheet docs/guide.css --base-url docs/ --optimize-size all - "$guide" <<END
<!DOCTYPE html>
<html lang="en">
<meta charset="utf-8">
<title>$title</title>
${text/<h2/<nav><ol>$chapters</ol></nav><h2}
</html>
END
say "Made $guide"
