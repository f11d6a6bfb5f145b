# What the viewers of models share. They rely on the form in which hrx shows a document: each start tag begins a line.

function attribute(name,    text) {
  if (!match($0, " " name "=\"[^\"]*\"")) return ""
  text = substr($0, RSTART + length(name) + 3, RLENGTH - length(name) - 4)
  gsub(/&lt;/, "<", text)
  gsub(/&gt;/, ">", text)
  gsub(/&quot;/, "\"", text)
  gsub(/&apos;/, "'", text)
  gsub(/&amp;/, "\\&", text)
  return text
}

function category(text) { return text == "" ? "(empty)" : text }
function counted(count, noun) { return count " " noun (count == 1 ? "" : "s") }

function readable(value,    size) {
  size = value < 0 ? -value : value
  return sprintf(size >= 1000 && size < 1e15 ? "%.0f" : "%.4g", value)
}

# The columns of a terminal that a text in UTF-8 takes, which awk reads as bytes: 2 for East Asian characters and emoji,
# none for accents that stand behind their letter.
function width(text) {
  gsub(/\314[\200-\277]|\315[\200-\257]/, "", text)
  gsub(/[\343-\355]|\357[\274\275]|\360[\237-\277]/, "xx", text)
  gsub(/[\200-\277]/, "", text)
  return length(text)
}
function blanks(count) { return count > 0 ? sprintf("%" count "s", "") : "" }
function atLeft(text, columns) { return text blanks(columns - width(text)) }
function atRight(text, columns) { return blanks(columns - width(text)) text }
function widest(columns, text) { return width(text) > columns ? width(text) : columns }

function heading(text) { printf "%s%s\n\n", models++ ? "\n" : "", text }

function needModel(kind) {
  if (models) return
  print "There is no " kind " in what I read." > "/dev/stderr"
  exit 1
}
