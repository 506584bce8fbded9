document.body.textContent = 'project';
