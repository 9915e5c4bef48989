// Sets the classifiers and dictionaries up for a page.
#pragma once

#include "engine/model/choice/classifier_name.h"
#include "host/services/errors.h"

namespace zelk {

class CLetterCont;
class CPage;

class LANGPACK {
 public:
  RECERR init_recognition(CPage* page);
  // Both answer the classifier for the page parse; COUNT is none.
  CLASSIFIER_NAME init_pparse(int dpi, const CLetterCont* pdf_letters, CPage* page);
  CLASSIFIER_NAME init_Asian_pparse(int dpi, CPage* page);
  void init_doc(int dpi, CPage* page);
  void end_doc();
};

extern LANGPACK langpack;

}  // namespace zelk
