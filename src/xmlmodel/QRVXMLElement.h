// The elements of the "DataMining" document, the XML text in which every value, task and setting travels.
//
// The class of an element is the table of its grammar. It lists the attributes and the children in the order in
// which they are written, with what the grammar says about them:
//
//   struct QRVTaxonomy : QRVXMLElementOf<ID_Taxonomy> {
//     Text name{this, "name", REQUIRED | REFERABLE};
//     List<QRVCategoryMap> categoryMap{this, REQUIRED};
//   };
//
// All else follows from the table: reading, writing, checking, resetting and the references between elements.
// A table has room for QRV_MOST_MEMBERS attributes and as many children: raise that number for one more.
// Elements are values: a copy has everything that is in them, and no tie to the original.
//
//   if (document.parseString(text) != 0) ...
//   QRVMiningTask &task = document.miningTask.open().front();
//   task.taskControl.open().errorTable.set("BANK.ERRTAB");
//   document.buildXML(text);
//
// What is absent reads as blank, so that a question may go through elements that are not there:
//
//   std::optional<double> scale = entry.fieldUsageClus.get().similarityScale.get();
#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <stdexcept>
#include <type_traits>
#include <utility>
#include <vector>

#include "QRVSeverity.h"
#include "QRVString.h"
#include "export.h"

class QRVXMLElement;

enum QRVXMLElementID : uint8_t {
  ID_XML_element,  // stands for no element
  ID_DataMining,
  ID_Column,
  ID_MiningData,
  ID_CategoryMap,
  ID_Taxonomy,
  ID_CategoricalProperties,
  ID_NumericalProperties,
  ID_MiningField,
  ID_NameMapping,
  ID_LogicalDataSpec,
  ID_MiningCategories,
  ID_CategoryTable,
  ID_MatCell,
  ID_Matrix,
  ID_CategoryMatrix,
  ID_Item,
  ID_ItemConstraints,
  ID_RuleSettings,
  ID_TreeClasSettings,
  ID_ClasSettings,
  ID_DemClusSettings,
  ID_ClusSettings,
  ID_FieldUsageDemClus,
  ID_FieldUsageClus,
  ID_FieldUsageEntry,
  ID_MiningSettings,
  ID_TaskControl,
  ID_MiningTask,
  ID_ModelLocator,
  ID_ClasTestTask,
  QRV_ELEMENT_COUNT
};

// What the grammar says about an attribute or a child. Parts are joined with |.
struct QRVXMLUse {
  bool required = false;
  bool referable = false;                     // other elements name this one by the attribute
  QRVXMLElementID refersTo = ID_XML_element;  // the attribute names an element of this kind
  int8_t otherwise = -1;                      // the word that holds where none is given

  constexpr QRVXMLUse operator|(QRVXMLUse other) const {
    return {required || other.required, referable || other.referable, refersTo ? refersTo : other.refersTo,
            otherwise >= 0 ? otherwise : other.otherwise};
  }
};

// ---- Attributes ----------------------------------------------------------------------------------------------
// Each has get, which gives nothing for an absent one, set, contains and reset.

class QRV_EXPORT QRVXMLAttribute {
public:
  QRVXMLAttribute(QRVXMLElement *owner, const char *name, QRVXMLUse use = {});
  virtual ~QRVXMLAttribute() = default;
  virtual bool contains() const = 0;
  virtual void reset() = 0;

protected:
  friend class QRVXMLElement;
  friend class QRVXMLElementReader;

  // Takes the value from the document. A number takes 12 from "12abc"; an unknown word changes nothing.
  virtual void read(const QRVString &text) = 0;
  virtual void write(QRVString &out) const = 0;
  // The text by which elements find each other; null when there is none.
  virtual const QRVString *reference() const { return nullptr; }
  bool isContent() const { return !*ivName; }

  const char *ivName;
  QRVXMLUse ivUse;
};

// A text keeps its XML entities, so that it is written as it is, and loses them for the reader. Entities in the
// text that is set count as such: "a&lt;b" comes back as "a<b".
class QRV_EXPORT QRVXMLText final : public QRVXMLAttribute {
public:
  using QRVXMLAttribute::QRVXMLAttribute;
  std::optional<QRVString> get() const;
  void set(const QRVString &text);
  bool contains() const override { return ivText.has_value(); }
  void reset() override { ivText.reset(); }

private:
  void read(const QRVString &text) override { set(text); }
  void write(QRVString &out) const override { out.append(*ivText); }
  const QRVString *reference() const override { return ivText ? &*ivText : nullptr; }

  std::optional<QRVString> ivText;
};

template <class Number>  // int32_t or double
class QRV_EXPORT QRVXMLNumber final : public QRVXMLAttribute {
public:
  using QRVXMLAttribute::QRVXMLAttribute;
  std::optional<Number> get() const { return ivNumber; }
  void set(Number number) { ivNumber = number; }
  bool contains() const override { return ivNumber.has_value(); }
  void reset() override { ivNumber.reset(); }

private:
  static constexpr bool isWhole = std::is_integral_v<Number>;
  void read(const QRVString &text) override {
    int ok;
    if constexpr (isWhole)
      ivNumber = text.asInteger(ok);
    else
      ivNumber = text.asRealC(ok);
  }
  void write(QRVString &out) const override {
    int ok;
    if constexpr (isWhole)
      out.append(QRVString::fromInt(*ivNumber));
    else
      out.append(QRVString::fromRealC(*ivNumber, ok));
  }

  std::optional<Number> ivNumber;
};

// One of a few words, known by its place among them, from 0. The numbers travel through SQL.
class QRV_EXPORT QRVXMLWord final : public QRVXMLAttribute {
public:
  // The words are a literal, with one blank between them.
  QRVXMLWord(QRVXMLElement *owner, const char *name, const char *words, QRVXMLUse use = {})
      : QRVXMLAttribute(owner, name, use), ivWords(words) {
    reset();
  }
  std::optional<int32_t> get() const { return ivNumber < 0 ? std::nullopt : std::optional(ivNumber); }
  std::optional<QRVString> getWord() const;
  int32_t idOf(const QRVString &word) const;  // -1 for what is none of the words
  QRVString nameOf(long number) const;        // empty for what is none of their numbers
  // Both answer -2 for what is none of the words, and change nothing then.
  short set(long number);
  short setWord(const QRVString &word);
  bool contains() const override { return ivNumber >= 0; }
  void reset() override { ivNumber = ivUse.otherwise; }

private:
  void read(const QRVString &text) override { setWord(text); }
  void write(QRVString &out) const override { out.append(*getWord()); }

  const char *ivWords;
  int32_t ivNumber;
};

// ---- Children ------------------------------------------------------------------------------------------------

class QRV_EXPORT QRVXMLChildren {
public:
  virtual ~QRVXMLChildren() = default;
  virtual void reset() = 0;
  bool contains() const { return count() > 0; }

protected:
  friend class QRVXMLElement;
  friend class QRVXMLElementReader;
  QRVXMLChildren(QRVXMLElement *owner, QRVXMLElementID kind, bool single, QRVXMLUse use);

  virtual size_t count() const = 0;
  virtual const QRVXMLElement &at(size_t index) const = 0;
  virtual QRVXMLElement &start() = 0;  // the child that a start tag is for

  QRVXMLElementID ivKind;
  bool ivSingle;
  bool ivRequired;
};

// What takes much code is compiled once, in QRVXMLChildren.cpp.
template <class Element>
class QRV_EXPORT QRVXMLChildrenOf : public QRVXMLChildren {
public:
  ~QRVXMLChildrenOf() override;
  QRVXMLChildrenOf(const QRVXMLChildrenOf &);
  QRVXMLChildrenOf(QRVXMLChildrenOf &&) noexcept;
  QRVXMLChildrenOf &operator=(const QRVXMLChildrenOf &);
  QRVXMLChildrenOf &operator=(QRVXMLChildrenOf &&) noexcept;
  void reset() override;

protected:
  QRVXMLChildrenOf(QRVXMLElement *owner, bool single, QRVXMLUse use)
      : QRVXMLChildren(owner, Element::ID, single, use) {}
  size_t count() const override;
  const QRVXMLElement &at(size_t index) const override;
  Element &start() override;
  const Element &read(size_t index) const {
    static const Element &blank = *new Element;  // never destroyed: calls may run while the process ends
    return index < ivChildren.size() ? ivChildren[index] : blank;
  }

  std::vector<Element> ivChildren;
};

// At most one.
template <class Element>
class QRVXMLChild final : public QRVXMLChildrenOf<Element> {
public:
  explicit QRVXMLChild(QRVXMLElement *owner, QRVXMLUse use = {})
      : QRVXMLChildrenOf<Element>(owner, true, use) {}
  const Element &get() const { return this->read(0); }
  Element &open() { return this->start(); }  // from now on it is there
  Element &set(Element child) { return open() = std::move(child); }
};

// Any number, in the order of the document. A list without an element is absent.
template <class Element>
class QRVXMLList final : public QRVXMLChildrenOf<Element> {
public:
  explicit QRVXMLList(QRVXMLElement *owner, QRVXMLUse use = {})
      : QRVXMLChildrenOf<Element>(owner, false, use) {}
  const std::vector<Element> &get() const { return this->ivChildren; }
  const Element &get(size_t index) const { return this->read(index); }
  void set(std::vector<Element> children) { this->ivChildren = std::move(children); }
  // For loops that change the elements.
  auto begin() { return this->ivChildren.begin(); }
  auto end() { return this->ivChildren.end(); }
  // The first element whose name, or another attribute, is this text; null when there is none.
  const Element *find(const QRVString &text, QRVXMLText Element::*attribute = &Element::name) const {
    for (const Element &element : this->ivChildren) {
      if ((element.*attribute).get() == text) return &element;
    }
    return nullptr;
  }
  Element *find(const QRVString &text, QRVXMLText Element::*attribute = &Element::name) {
    return const_cast<Element *>(std::as_const(*this).find(text, attribute));
  }
  // The same by name, but an element without a name has the empty one.
  const Element *lookUp(const QRVString &name) const {
    for (const Element &element : this->ivChildren) {
      if (element.name.get().value_or("") == name) return &element;
    }
    return nullptr;
  }
  Element *lookUp(const QRVString &name) { return const_cast<Element *>(std::as_const(*this).lookUp(name)); }
  // The position, from 1, of the element that find finds.
  std::optional<int32_t> positionOf(const QRVString &text,
                                    QRVXMLText Element::*attribute = &Element::name) const {
    const Element *found = find(text, attribute);
    if (!found) return std::nullopt;
    return static_cast<int32_t>(indexOf(found)) + 1;
  }
  void erase(const Element *found) { remove(indexOf(found)); }
  // The list for change. One that was empty has a blank element now.
  std::vector<Element> &open() {
    if (!this->contains()) add();
    return this->ivChildren;
  }
  Element &add() { return this->start(); }
  Element &add(Element child) { return add() = std::move(child); }
  // Both answer -2 when there is no such element.
  short set(size_t index, Element child) {
    if (index >= this->count()) return QRV_ERROR;
    this->ivChildren[index] = std::move(child);
    return 0;
  }
  short remove(size_t index) {
    if (index >= this->count()) return QRV_ERROR;
    this->ivChildren.erase(this->ivChildren.begin() + index);
    return 0;
  }

private:
  size_t indexOf(const Element *element) const { return element - this->ivChildren.data(); }
};

// ---- Elements ------------------------------------------------------------------------------------------------

// An element can have this many attributes, and as many lists of children. One more throws std::length_error
// when the element is made.
inline constexpr size_t QRV_MOST_MEMBERS = 6;

// The attributes or the children of an element, in the order in which they are declared: each enters itself. They
// are kept by their distances from this list, which are the same in every copy of the element.
template <class Member>
class QRVXMLMembers {
public:
  void add(const Member *member) {
    if (ivCount == QRV_MOST_MEMBERS) throw std::length_error("An element has more than QRV_MOST_MEMBERS.");
    ivDistances[ivCount++] = reinterpret_cast<const char *>(member) - reinterpret_cast<const char *>(this);
  }

  struct Position {
    const QRVXMLMembers *list;
    size_t index;
    Member &operator*() const {
      return *reinterpret_cast<Member *>(reinterpret_cast<intptr_t>(list) + list->ivDistances[index]);
    }
    Position &operator++() {
      ++index;
      return *this;
    }
    bool operator==(const Position &other) const { return index == other.index; }
  };
  Position begin() const { return {this, 0}; }
  Position end() const { return {this, ivCount}; }

private:
  std::array<uint16_t, QRV_MOST_MEMBERS> ivDistances;
  uint16_t ivCount = 0;
};

class QRV_EXPORT QRVXMLElement {
public:
  virtual ~QRVXMLElement() = default;

  QRVXMLElementID getElementTypeID() const { return ivKind; }
  const char *getThisElementsName() const { return nameOf(ivKind); }

  // Reads a document, or the text of one of its children, in the thread's default code page. What the grammar
  // does not know is skipped. Returns 0; -1 for a text that is no XML; 1 when the text breaks off inside a
  // child, or has a second child where there may be one; -2 when nothing can be read at all. What has been read
  // by then stays. The name of the first element that was skipped goes to firstSkipped.
  short parseString(const QRVString &text, QRVString *firstSkipped = nullptr);
  short parseFile(const QRVString &fileName);

  void buildXML(QRVString &out) const;  // appends the text; writes what is there, whether it complies or not
  bool compliesToDTD() const;           // everything required is there; values and references don't matter
  void reset();

  // These look at this element and everything in it: ask the document.
  bool hasDanglingReferences() const;
  bool hasReferableElement(QRVXMLElementID kind, const QRVString &name) const;
  void listAllReferences(std::ostream &out) const;

  // Text with and without XML entities, which tabs and line ends have too.
  static QRVString convertToESCAPE(const QRVString &text);
  static QRVString convertFromESCAPE(const QRVString &text);
  // Lets people write '<', '>' and '&' as they are between the double quotes of a document. Returns -2 when a
  // quote has no partner.
  static short escapeAttrValues(QRVString &document);

protected:
  friend class QRVXMLAttribute;
  friend class QRVXMLChildren;
  friend class QRVXMLElementReader;

  // The words of the grammar tables.
  using Text = QRVXMLText;
  using Whole = QRVXMLNumber<int32_t>;
  using Real = QRVXMLNumber<double>;
  using Word = QRVXMLWord;
  template <class Element>
  using Child = QRVXMLChild<Element>;
  template <class Element>
  using List = QRVXMLList<Element>;
  static constexpr const char *CONTENT = "";  // the name of what stands between the tags
  static constexpr QRVXMLUse REQUIRED{.required = true};
  static constexpr QRVXMLUse REFERABLE{.referable = true};
  static constexpr QRVXMLUse refersTo(QRVXMLElementID kind) { return {.refersTo = kind}; }
  static constexpr QRVXMLUse otherwise(int8_t word) { return {.otherwise = word}; }

  explicit QRVXMLElement(QRVXMLElementID kind) : ivKind(kind) {}
  // The rule between the children, for the elements that have one.
  virtual bool hasValidChoice() const { return true; }

private:
  struct Reference;
  struct References;
  void collect(References &references) const;
  static const char *nameOf(QRVXMLElementID kind);

  QRVXMLElementID ivKind;
  QRVXMLMembers<QRVXMLAttribute> ivAttributes;
  QRVXMLMembers<QRVXMLChildren> ivChildren;
};

template <QRVXMLElementID kind>
struct QRVXMLElementOf : QRVXMLElement {
  static constexpr QRVXMLElementID ID = kind;
  QRVXMLElementOf() : QRVXMLElement(kind) {}
};
