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

function readable(number,    size) {
  size = number < 0 ? -number : number
  return sprintf(size >= 1000 && size < 1e15 ? "%.0f" : "%.4g", number)
}

function heading(text) { printf "%s%s\n\n", models++ ? "\n" : "", text }

function needModel(kind) {
  if (models) return
  print "There is no " kind " in what I read." > "/dev/stderr"
  exit 1
}
