// Writes the internal subset of a DOCTYPE again from the declarations that the reader reports. Their meaning
// is kept, but not their form: each attribute gets an ATTLIST of its own, and white space between them is
// lost.
#pragma once

#include <string>
#include <string_view>
#include <xercesc/sax2/DefaultHandler.hpp>

class DOM_SubsetWriter : public xercesc::DefaultHandler {
public:
  void elementDecl(const XMLCh *name, const XMLCh *model) override {
    addToSubset({u"<!ELEMENT ", name, u" ", model, u">"});
  }
  void attributeDecl(const XMLCh *element, const XMLCh *name, const XMLCh *type, const XMLCh *mode,
                     const XMLCh *value) override {
    addToSubset({u"<!ATTLIST ", element, u" ", name, u" ", type});
    if (mode) addToSubset({u" ", mode});
    if (value) addToSubset({u" ", literal(value, u"&<\"\t\n\r")});
    addToSubset({u">"});
  }
  void internalEntityDecl(const XMLCh *name, const XMLCh *value) override {
    addToSubset({u"<!ENTITY ", name, u" ", literal(value, u"&%\"\r"), u">"});
  }
  void externalEntityDecl(const XMLCh *name, const XMLCh *publicId, const XMLCh *systemId) override {
    addToSubset({u"<!ENTITY ", name, ids(publicId, systemId), u">"});
  }
  void unparsedEntityDecl(const XMLCh *name, const XMLCh *publicId, const XMLCh *systemId,
                          const XMLCh *notation) override {
    addToSubset({u"<!ENTITY ", name, ids(publicId, systemId), u" NDATA ", notation, u">"});
  }
  void notationDecl(const XMLCh *name, const XMLCh *publicId, const XMLCh *systemId) override {
    addToSubset({u"<!NOTATION ", name, ids(publicId, systemId), u">"});
  }

  // An id may hold quotes of one kind: it is put between those of the other kind.
  static std::u16string quoted(std::u16string_view id) {
    const char16_t mark = id.find(u'"') == id.npos ? u'"' : u'\'';
    return mark + std::u16string(id) + mark;
  }

protected:
  const std::u16string &subset() const { return ivSubset; }
  void addToSubset(std::initializer_list<std::u16string_view> parts) {
    for (const std::u16string_view part : parts) ivSubset += part;
  }

private:
  // The text in quotes, with its special characters as references by number: in the declaration of an entity
  // no other references are resolved.
  static std::u16string literal(std::u16string_view value, std::u16string_view special) {
    std::u16string text = u"\"";
    for (const char16_t unit : value) {
      if (special.find(unit) == special.npos) {
        text += unit;
      } else {
        const std::string reference = "&#" + std::to_string(int{unit}) + ";";
        text.append(reference.begin(), reference.end());
      }
    }
    return text + u'"';
  }
  static std::u16string ids(const XMLCh *publicId, const XMLCh *systemId) {
    const bool isPublic = publicId && *publicId, isSystem = systemId && *systemId;
    if (!isPublic) return u" SYSTEM " + quoted(isSystem ? systemId : u"");
    return u" PUBLIC " + quoted(publicId) + (isSystem ? u" " + quoted(systemId) : u"");
  }

  std::u16string ivSubset;
};
