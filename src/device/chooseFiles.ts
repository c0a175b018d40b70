/** Opens the file picker for a type such as "image/*". Resolves to an empty list if the user cancels. */
export function chooseFiles(accept: string, multiple = false): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = multiple;
  input.hidden = true;
  return new Promise((resolve) => {
    input.onchange = input.oncancel = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    // Add the input to the document. Otherwise, it may be garbage-collected before the user has picked a
    // file.
    document.body.append(input);
    input.click();
  });
}
