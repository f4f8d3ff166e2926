/*
 * Fills one router with the methods of seven editorial areas, from scripts to assistance. Those
 * for documents, publications and assistance are also given the application context; the others
 * need the router alone.
 */
#include "editorial/component.h"

#include "editorial/assistance/methods.h"
#include "editorial/documents/methods.h"
#include "editorial/language/methods.h"
#include "editorial/memory/methods.h"
#include "editorial/profile/methods.h"
#include "editorial/publications/methods.h"
#include "editorial/scripts/methods.h"

namespace vellamor::editorial
{

void register_component(AppContext& context, Router& router)
{
    register_script_methods(router);
    register_document_methods(context, router);
    register_language_methods(router);
    register_profile_methods(router);
    register_publication_methods(context, router);
    register_memory_methods(router);
    register_assistance_methods(context, router);
}

}
